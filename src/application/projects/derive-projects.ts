/** The projects that lists show: those that the settings hold, and every folder that chats work in. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { lastSegment } from '../../domain/files/file-names.ts';
import {
  type ChatProjects,
  chatProjectPath,
  projectFolders,
  projectKey,
} from '../../domain/projects/projects.ts';
import type { RemoteProjectHome, StoredProject } from '../../domain/settings/settings-document.ts';
import type { TaskFolder } from '../../domain/tasks/task-settings.ts';

export interface ProjectEntry {
  /** The project's key: its id, else its folder. */
  readonly path: string;
  readonly name: string;
  readonly mode: TaskFolder['mode'];
  readonly chats: number;
  readonly updatedAt: number;
  /** Nothing is stored of it: it is there for as long as its chats are. */
  readonly derived: boolean;
  /** The user created it; any other project is a folder. */
  readonly named?: boolean;
  readonly folders?: readonly TaskFolder[];
  readonly remote?: RemoteProjectHome;
}

/** The newest first. */
export function deriveProjects(
  chats: readonly ChatRecord[],
  stored: readonly StoredProject[],
  overrides: ChatProjects = {},
): readonly ProjectEntry[] {
  const entries = new Map(stored.map(project => [projectKey(project), storedEntry(project)]));
  for (const chat of chats) {
    const key = chatProjectPath(chat, overrides);
    if (key !== null) entries.set(key, withChat(entries.get(key) ?? folderEntry(key), chat));
  }
  return [...entries.values()].sort((a, b) => b.updatedAt - a.updatedAt);
}

function storedEntry(project: StoredProject): ProjectEntry {
  const { id, path, name, mode, updatedAt, remote } = project;
  return {
    path: projectKey(project),
    name: name || folderName(path),
    mode,
    chats: 0,
    updatedAt,
    derived: false,
    named: id !== undefined,
    folders: projectFolders(project),
    ...(remote && { remote }),
  };
}

function folderEntry(path: string): ProjectEntry {
  return { path, name: folderName(path), mode: 'ro', chats: 0, updatedAt: 0, derived: true };
}

/** The root of a file system has no last segment. */
export function folderName(path: string): string {
  return lastSegment(path) || path;
}

function withChat(entry: ProjectEntry, chat: ChatRecord): ProjectEntry {
  const folder = chat.settings.folders.find(({ path }) => path === entry.path);
  return {
    ...entry,
    mode: entry.mode === 'rw' ? 'rw' : (folder?.mode ?? 'ro'),
    chats: entry.chats + 1,
    updatedAt: Math.max(entry.updatedAt, chat.updatedAt),
  };
}
