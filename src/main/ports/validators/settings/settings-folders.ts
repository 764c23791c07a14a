/** The checks of the folders and projects in the settings document. */
import { isAbsolute } from 'node:path';
import { isNamedProjectId } from '../../../../domain/projects/projects.ts';
import {
  APP_LIST_LIMITS,
  APP_MAP_LIMITS,
  PROJECT_FOLDERS_MAX,
  PROJECT_NAME_MAX,
  REMOTE_PROJECT_HOME_LIMIT,
  STORED_PROJECTS_MAX,
  type StoredProject,
} from '../../../../domain/settings/settings-document.ts';
import type { TaskFolder } from '../../../../domain/tasks/task-settings.ts';
import {
  entriesOf,
  fail,
  filledText,
  hostPath,
  id,
  isRecord,
  namedProjectId,
} from '../ipc-validate.ts';
import { expectListWithinLimit } from '../task-settings.ts';
import { orStored } from './stored-values.ts';

export function absolutePath(value: unknown, name: string): string {
  const path = hostPath(value, name);
  return isAbsolute(path) ? path : fail(`${name} must be an absolute path`);
}

export function folderGrants(
  value: unknown,
  stored?: readonly TaskFolder[],
): readonly TaskFolder[] {
  const entries = entriesOf(value, APP_LIST_LIMITS.grantedFolders, 'grantedFolders');
  return entries.map(orStored(folderGrant, stored));
}

function folderGrant(value: unknown): TaskFolder {
  if (!isRecord(value)) return fail('folder');
  return { path: absolutePath(value.path, 'folder.path'), mode: folderMode(value.mode) };
}

export function recentFolders(value: unknown, stored?: readonly string[]): readonly string[] {
  const entries = entriesOf(value, APP_LIST_LIMITS.recentFolders, 'recentFolders');
  return entries.map(orStored(entry => absolutePath(entry, 'recentFolder'), stored));
}

/** Never cut: a project that went missing here would be lost. */
export function storedProjects(
  value: unknown,
  stored?: readonly StoredProject[],
): readonly StoredProject[] {
  const limit = STORED_PROJECTS_MAX + REMOTE_PROJECT_HOME_LIMIT;
  expectListWithinLimit(value, limit, 'projects');
  return entriesOf(value, limit, 'projects').map(orStored(storedProject, stored));
}

function storedProject(value: unknown): StoredProject {
  if (!isRecord(value)) return fail('project');
  return {
    ...(value.id === undefined
      ? { path: absolutePath(value.path, 'project.path') }
      : namedProject(value)),
    name: filledText(value.name, 'project.name', PROJECT_NAME_MAX),
    mode: folderMode(value.mode),
    createdAt: timeOf(value.createdAt),
    updatedAt: timeOf(value.updatedAt),
  };
}

function namedProject(
  value: Readonly<Record<string, unknown>>,
): Pick<StoredProject, 'id' | 'folders' | 'path'> {
  const folders = value.folders ?? [];
  if (Array.isArray(folders) && folders.length > PROJECT_FOLDERS_MAX) fail('project.folders');
  return {
    id: namedProjectId(value.id),
    folders: folderGrants(folders),
    path: value.path === '' ? '' : absolutePath(value.path, 'project.path'),
  };
}

/**
 * The newest entries stay. Keys that look like numbers always come first in a record, as if they
 * were the oldest, but no chat has such an id.
 */
export function chatProjects(
  value: unknown,
  stored: Readonly<Record<string, string>> = {},
): Readonly<Record<string, string>> {
  if (!isRecord(value)) return fail('chatProjects');
  const entries = Object.entries(value).slice(-APP_MAP_LIMITS.chatProjects);
  return Object.fromEntries(entries.map(orStored(chatProject, Object.entries(stored))));
}

function chatProject([chat, project]: readonly [string, unknown]): readonly [string, string] {
  const isKeyOrNone = project === '' || isNamedProjectId(project);
  return [
    id(chat, 'chatProjects.chat'),
    isKeyOrNone ? project : absolutePath(project, 'chatProjects.project'),
  ];
}

function folderMode(value: unknown): TaskFolder['mode'] {
  return value === 'rw' ? 'rw' : 'ro';
}

function timeOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}
