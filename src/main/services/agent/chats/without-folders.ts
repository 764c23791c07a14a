import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { canonicalPath, isInsideAny } from '../../files/paths.ts';

/** The settings with none of these folders, nor anything inside them, be it by a link. */
export function withoutFolders(settings: TaskSettings, withdrawn: readonly string[]): TaskSettings {
  const folders = settings.folders.filter(
    ({ path }) => !isInsideAny(path, withdrawn) && !isInsideAny(canonicalPath(path), withdrawn),
  );
  return folders.length === settings.folders.length ? settings : { ...settings, folders };
}
