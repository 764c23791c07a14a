import type { TaskSettings } from '../../../domain/task-settings.ts';
import { isInsideAny } from '../files/paths.ts';

/** The settings with none of these folders, nor anything inside them. */
export function withoutFolders(settings: TaskSettings, withdrawn: readonly string[]): TaskSettings {
  const folders = settings.folders.filter(({ path }) => !isInsideAny(path, withdrawn));
  return folders.length === settings.folders.length ? settings : { ...settings, folders };
}
