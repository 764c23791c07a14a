/** Paths in the file tree: of this computer, or of a server's workspace. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import {
  isRemoteWorkspacePath,
  parseRemoteWorkspacePath,
} from '../../domain/servers/remote-workspace-path.ts';
import { withoutTrailing } from '../../shared/plain-text.ts';
import { isBelow } from './file-tabs.ts';

const SEPARATOR = /[\\/]/;

interface Root {
  readonly path: string;
}

/** Makes two ways of writing the same path equal, as far as the system ignores case. */
export function pathKeyFor(platform: string): (path: string) => string {
  return path => (platform === 'linux' || isRemoteWorkspacePath(path) ? path : path.toLowerCase());
}

export function rootContaining<Folder extends Root>(
  path: string,
  roots: readonly Folder[],
  platform: string,
): Folder | undefined {
  const fold = pathKeyFor(platform);
  const folded = fold(path);
  return roots.find(root => {
    const start = fold(root.path);
    if (!folded.startsWith(start)) return false;
    return /^$|[\\/]$/.test(start) || /^$|^[\\/]/.test(folded.slice(start.length));
  });
}

/** Files move only within one scope. */
function placeKeyOf(path: string): string | null {
  if (!isRemoteWorkspacePath(path)) return 'local';
  try {
    return `remote:${parseRemoteWorkspacePath(path).chatId}`;
  } catch {
    return null;
  }
}

/** In an environment of a managed server only the agent changes files: the user looks at them. */
export function isReadOnly(path: string, chats: readonly ChatRecord[]): boolean {
  if (!isRemoteWorkspacePath(path)) return false;
  const place = placeKeyOf(path);
  const target = chats.find(({ id }) => place === `remote:${id}`)?.settings.executionTarget;
  return target?.kind === 'remote' && target.environmentId !== undefined;
}

export function canMoveInto(source: string, targetFolder: string): boolean {
  const [from, to] = [source, targetFolder].map(trimSeparators);
  const scope = placeKeyOf(source);
  if (from === undefined || to === undefined || scope === null) return false;
  return (
    scope === placeKeyOf(targetFolder) &&
    from !== to &&
    !isBelow(to, from) &&
    to !== parentFolder(from)
  );
}

function trimSeparators(path: string): string {
  return withoutTrailing(path, SEPARATOR);
}

/** A path without a separator stays as it is. */
export function parentFolder(path: string): string {
  const plain = trimSeparators(path);
  const end = Math.max(plain.lastIndexOf('/'), plain.lastIndexOf('\\'));
  return end < 0 ? plain : plain.slice(0, end);
}

/** The folder in which the chat works is shown too, unless it is a root itself. */
export function workspaceRootList(
  roots: readonly Root[],
  workFolder: NamedRoot | null | undefined,
  nameOf: (path: string) => string,
): readonly NamedRoot[] {
  const named = roots.map(({ path }) => ({ path, name: nameOf(path) }));
  const isNew = workFolder && !roots.some(({ path }) => path === workFolder.path);
  return isNew ? [...named, workFolder] : named;
}

export interface NamedRoot extends Root {
  readonly name: string;
}

/** Under which a window loads the file. */
export function fileSchemeUrl(path: string): string {
  const host = isRemoteWorkspacePath(path) ? 'remote' : 'local';
  const bytes = Array.from(new TextEncoder().encode(path), byte => String.fromCharCode(byte));
  const name = btoa(bytes.join('')).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');
  return `tarn-file://${host}/${name}`;
}
