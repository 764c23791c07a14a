import type {
  SettingsDocument,
  StoredProject,
} from '../../../domain/settings/settings-document.ts';
import type { TaskFolder } from '../../../domain/tasks/task-settings.ts';
import { isInside } from '../../services/files/paths.ts';

type FolderSettings = Pick<
  SettingsDocument,
  'defaultTask' | 'grantedFolders' | 'recentFolders' | 'projects'
>;

/** The settings that name folders, without this one and all that lies inside it. */
export function settingsWithoutFolder(
  { defaultTask, grantedFolders, recentFolders, projects }: SettingsDocument,
  folder: string,
): FolderSettings {
  const stays = (path: string) => !isInside(path, folder);
  const staying = (folders: readonly TaskFolder[]) => folders.filter(({ path }) => stays(path));
  return {
    ...(defaultTask && {
      defaultTask: { ...defaultTask, folders: staying(defaultTask.folders) },
    }),
    ...(grantedFolders && { grantedFolders: staying(grantedFolders) }),
    ...(recentFolders && { recentFolders: recentFolders.filter(stays) }),
    ...(projects && { projects: projects.flatMap(withoutFolder) }),
  };

  function withoutFolder(project: StoredProject): readonly StoredProject[] {
    if (project.id === undefined) return stays(project.path) ? [project] : [];
    const folders = project.folders ?? [{ path: project.path, mode: project.mode }];
    const left = staying(folders);
    if (left.length === folders.length) return [project];
    const { path, mode } = left[0] ?? { path: '', mode: project.mode };
    return [{ ...project, folders: left, path, mode, updatedAt: Date.now() }];
  }
}
