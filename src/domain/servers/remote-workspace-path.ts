/**
 * The address of a file in the workspace of a chat that runs on a server. Each file has exactly
 * one, so that two addresses can be compared as texts.
 */
import { VerdalError } from '../ports/port-errors.ts';

const SCHEME = 'tarn-remote://';
const CHAT_ID = /^[A-Za-z0-9_-]{1,128}$/;
const RELATIVE_PATH_MAX = 2048;
const WORKSPACE_URI_MAX = 8192;

export interface RemoteWorkspaceFile {
  readonly chatId: string;
  /** Relative to the chat's workspace, which itself is the empty path. */
  readonly relative: string;
}

export function isRemoteWorkspacePath(text: string): boolean {
  return text.startsWith(SCHEME);
}

/** Gives the path back, or fails where it could leave the workspace. */
export function remoteRelativePath(path: string): string {
  const safe =
    path.length <= RELATIVE_PATH_MAX &&
    path.isWellFormed() &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused.
    !/[\\\u0000-\u001f\u007f]/.test(path) &&
    (path === '' || !path.split('/').some(segment => ['', '.', '..'].includes(segment)));
  if (!safe) throw new VerdalError('unsafe-remote-relative-path');
  return path;
}

export function remoteWorkspacePath(chatId: string, relative = ''): string {
  if (!CHAT_ID.test(chatId)) throw new VerdalError('invalid-remote-chat-id');
  const segments = remoteRelativePath(relative).split('/').map(encodeURIComponent);
  const address = `${SCHEME}${chatId}/${segments.join('/')}`;
  // Nobody could read it again.
  if (address.length > WORKSPACE_URI_MAX) throw new VerdalError('unsafe-remote-relative-path');
  return address;
}

/** Accepts an address only as `remoteWorkspacePath` writes it. */
export function parseRemoteWorkspacePath(address: string): RemoteWorkspaceFile {
  const [, chatId = '', path = ''] = /^tarn-remote:\/\/([^/]*)(?:\/([^?#]*))?$/.exec(address) ?? [];
  const unsafe =
    address.length > WORKSPACE_URI_MAX ||
    !CHAT_ID.test(chatId) ||
    /%2e|%2f|%5c|\/\.{1,2}\//i.test(address);
  if (unsafe) throw new VerdalError('unsafe-remote-workspace-uri');
  const relative = remoteRelativePath(decoded(path));
  if (remoteWorkspacePath(chatId, relative) !== address) {
    throw new VerdalError('noncanonical-remote-workspace-uri');
  }
  return { chatId, relative };
}

/** As people know it: on a server, a file is known by its place in the project. */
export function readablePath(path: string): string {
  if (!isRemoteWorkspacePath(path)) return path;
  try {
    return parseRemoteWorkspacePath(path).relative;
  } catch {
    return '';
  }
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch (error) {
    throw new VerdalError('unsafe-remote-workspace-uri', undefined, { cause: error });
  }
}
