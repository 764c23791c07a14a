/** Which project a task and its chat belong to, and what settings remember of it. */
import type { ChatRecord } from '../chats/chat-records.ts';
import { lastSegment } from '../files/file-names.ts';
import { CHAT_PROJECTS_MAX, type StoredProject } from '../settings/settings-document.ts';
import type { TaskFolder, TaskSettings } from '../tasks/task-settings.ts';

/** The project that the user gave a chat: its key, or the empty text for none. */
export type ChatProjects = Readonly<Record<string, string>>;

type Chat = Pick<ChatRecord, 'id' | 'folder' | 'settings'>;
/** Null as long as the list could not be read: nothing can be said of any chat then. */
type ChatList = readonly Chat[] | null;

/** The key of a project that isn't only a folder. */
const NAMED_PROJECT_ID = /^project_[a-f0-9]{32}$/;

export function isNamedProjectId(value: unknown): value is string {
  return typeof value === 'string' && NAMED_PROJECT_ID.test(value);
}

export function projectKey({ id, path }: Pick<StoredProject, 'id' | 'path'>): string {
  return id ?? path;
}

export function projectFolders({ folders, path, mode }: StoredProject): readonly TaskFolder[] {
  return folders ?? [{ path, mode }];
}

export function taskProjectKey(
  { projectId, projectPath, folders }: TaskSettings,
  fallback: string | undefined = folders[0]?.path,
): string | undefined {
  return projectId === null ? undefined : (projectId ?? projectPath ?? fallback);
}

export function projectForSettings(
  settings: TaskSettings,
  projects: readonly StoredProject[],
  fallback?: string,
): StoredProject | undefined {
  const key = taskProjectKey(settings, fallback);
  return key ? projects.find(project => projectKey(project) === key) : undefined;
}

/** The project that the chat's task settings name. */
function naturalProjectPath({ settings, folder }: Chat): string | null {
  return taskProjectKey(settings, folder ?? undefined) || null;
}

export function chatProjectPath(chat: Chat, overrides: ChatProjects = {}): string | null {
  return Object.hasOwn(overrides, chat.id) ? overrides[chat.id] || null : naturalProjectPath(chat);
}

export function chatsOfProject<Listed extends Chat>(
  chats: readonly Listed[],
  key: string,
  overrides: ChatProjects = {},
): readonly Listed[] {
  return chats.filter(chat => chatProjectPath(chat, overrides) === key);
}

/** Forgets chats that are gone, then the oldest entries. */
export function capChatProjects(
  chats: ChatList,
  entries: readonly (readonly [chatId: string, key: string])[],
): ChatProjects {
  const ids = chats && new Set(chats.map(({ id }) => id));
  const kept = ids ? entries.filter(([id]) => ids.has(id)) : entries;
  return Object.fromEntries(kept.slice(-CHAT_PROJECTS_MAX));
}

/** The chats of a removed project don't move to the next one of the same folder. */
export function detachProjectChats(
  chats: ChatList,
  key: string,
  overrides: ChatProjects,
): ChatProjects {
  const detached = new Set(chatsOfProject(chats ?? [], key, overrides).map(({ id }) => id));
  // Of chats that could not be read only their entries tell where they belong.
  const entries = Object.entries(overrides).filter(([id]) => !detached.has(id));
  const kept = chats ? entries : entries.map(([id, own]) => [id, own === key ? '' : own] as const);
  return capChatProjects(chats, [...kept, ...[...detached].map(id => [id, ''] as const)]);
}

export function moveChatProject(
  chats: ChatList,
  chatId: string,
  key: string | null,
  overrides: ChatProjects,
): ChatProjects {
  const others = Object.entries(overrides).filter(([id]) => id !== chatId);
  const chat = chats?.find(({ id }) => id === chatId);
  if (chats && !chat) return capChatProjects(chats, others);
  const isNatural = chat && (naturalProjectPath(chat) ?? '') === (key ?? '');
  return capChatProjects(chats, isNatural ? others : [...others, [chatId, key ?? '']]);
}

export function projectDisplayName(
  name: string,
  folders: readonly Pick<TaskFolder, 'path'>[],
): string {
  return name.trim() || lastSegment(folders[0]?.path ?? '').trim();
}

/** The host tells where projects live; what else the window knows of them stays. */
export function mergeProjectHomes(
  own: readonly StoredProject[],
  reported: readonly StoredProject[],
): readonly StoredProject[] {
  const homes = new Map(reported.map(project => [projectKey(project), project.remote]));
  const keys = new Set(own.map(projectKey));
  const updated = own.map(({ remote: _, ...project }) => {
    const home = homes.get(projectKey(project));
    return home ? { ...project, remote: home } : project;
  });
  return [...updated, ...reported.filter(project => !keys.has(projectKey(project)))];
}
