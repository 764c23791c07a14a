/**
 * The files around a chat that runs on a server. Whoever looks names the chat and a path, never a
 * directory: where the chat works is known here, and an answer that comes after the chat has moved on
 * is dropped. All changes go through the server's own projects, which make each of them once.
 */
import type { FoundFile, ListingEntry, TextRead } from '../../../../domain/files/file-listings.ts';
import { MAX_EDIT_BYTES } from '../../../../domain/files/preview-kind.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  parseRemoteWorkspacePath,
  remoteRelativePath,
  remoteWorkspacePath,
} from '../../../../domain/servers/remote-workspace-path.ts';
import type { RemoteAgentAuthority } from '../../server-chats/agent-authority.ts';
import { answered } from '../../server-chats/engine-answers.ts';
import type { RemoteBinding } from '../../server-chats/journal-records.ts';
import type { RemoteClients } from '../connections/remote-clients.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import type { ProjectFilesService } from '../projects/project-files-service.ts';
import type { MutationResults, ProjectMutation } from '../projects/project-mutation.ts';
import { foundFilesSchema, listingSchema } from './engine-answers.ts';
import { answerRemoteFile } from './remote-file-address.ts';
import { readServerText } from './server-text.ts';

const ATTACHMENT_BYTES_MAX = 20 * 1024 ** 2;
/** More the engine doesn't give at once. */
const FOUND_MAX = 200;

export interface RemoteWorkspaceOptions {
  readonly authority: Pick<RemoteAgentAuthority, 'binding' | 'context' | 'assertCurrent'>;
  readonly connections: Pick<RemoteConnections, 'get'>;
  readonly projectFiles: Pick<
    ProjectFilesService,
    'mutate' | 'gitStatus' | 'gitBranches' | 'gitDiff'
  >;
}

/** A place in a chat's workspace, and the engine that sees it. */
export interface WorkspacePlace {
  readonly chatId: string;
  readonly relative: string;
  readonly binding: RemoteBinding;
  readonly client: RemoteClients;
  /** The message from which on the user has taken back what was done. */
  readonly revertedFrom: string | null;
  /** Its files lie in a project of a server that is connected directly. */
  readonly isDirect: boolean;
  /** Gives the answer back, unless the chat has moved on since the place was taken. */
  readonly current: <Answer>(answer: PromiseLike<Answer>) => Promise<Answer>;
}

export class RemoteWorkspaceService {
  readonly #options: RemoteWorkspaceOptions;

  constructor(options: RemoteWorkspaceOptions) {
    this.#options = options;
  }

  root(chatId: string): string {
    this.#options.authority.binding(chatId);
    return remoteWorkspacePath(chatId);
  }

  async list(folder: string, signal?: AbortSignal): Promise<readonly ListingEntry[]> {
    const { chatId, relative, binding, client, current } = await this.place(folder);
    const { directory } = binding;
    const call = client.v2.file.list({ directory, path: relative || '.' }, abortedBy(signal));
    const entries = listingSchema.parse(await current(answered(call, 'remote-files-unavailable')));
    return entries.map(({ name, type, ignored }) => {
      if (name.includes('/')) throw new VerdalError('invalid-remote-file-name');
      return {
        name,
        path: remoteWorkspacePath(chatId, below(relative, remoteRelativePath(name))),
        kind: type === 'directory' ? 'dir' : 'file',
        size: 0,
        ...(ignored === true && { ignored }),
      };
    });
  }

  async find(folder: string, query: string): Promise<readonly FoundFile[]> {
    const { chatId, relative, binding, client, current } = await this.place(folder);
    const { directory } = binding;
    const call = client.v2.find.files({ directory, query, type: 'file', limit: FOUND_MAX });
    const paths = foundFilesSchema.parse(await current(answered(call, 'remote-find-failed')));
    const start = relative === '' ? '' : `${relative}/`;
    return paths
      .map(remoteRelativePath)
      .filter(path => path.startsWith(start))
      .map(path => ({ path: remoteWorkspacePath(chatId, path), rel: path.slice(start.length) }));
  }

  async read(file: string, signal?: AbortSignal): Promise<TextRead> {
    return readServerText(await this.#content(file, signal));
  }

  /** Null when it can't be read, for whatever reason. */
  async bytes(file: string): Promise<{ readonly bytes: Uint8Array<ArrayBuffer> } | null> {
    try {
      return { bytes: await this.#content(file) };
    } catch {
      return null;
    }
  }

  async attachPath(file: string): Promise<{ readonly name: string; readonly bytes: Uint8Array }> {
    const bytes = await this.#content(file);
    if (bytes.length === 0 || bytes.length > ATTACHMENT_BYTES_MAX) {
      throw new VerdalError('remote-attachment-limit');
    }
    return { name: nameOf(parseRemoteWorkspacePath(file).relative), bytes };
  }

  async write(file: string, text: string): Promise<void> {
    const { relative: path } = parseRemoteWorkspacePath(file);
    if (path === '' || text.includes('\0') || Buffer.byteLength(text) > MAX_EDIT_BYTES) {
      throw new VerdalError('invalid-remote-file-write');
    }
    await this.mutate(file, { kind: 'write', path, text });
  }

  async rename(entry: string, name: string): Promise<string> {
    const { relative } = unprotected(entry);
    return this.#moveTo(entry, below(folderOf(relative), name));
  }

  async move(entry: string, folder: string): Promise<string> {
    const { chatId, relative } = unprotected(entry);
    const target = parseRemoteWorkspacePath(folder);
    if (target.chatId !== chatId) throw new VerdalError('file-entry-protected');
    return this.#moveTo(entry, below(target.relative, nameOf(relative)));
  }

  /** Servers have no trash. */
  async remove(entry: string): Promise<'deleted'> {
    const { relative: path } = unprotected(entry);
    await this.mutate(entry, { kind: 'remove', path });
    return 'deleted';
  }

  /** Also a change that was made fails when the chat moved on meanwhile. */
  async mutate<Kind extends ProjectMutation['kind']>(
    path: string,
    mutation: Extract<ProjectMutation, { readonly kind: Kind }>,
  ): Promise<MutationResults[Kind]> {
    const { binding, current } = await this.place(path);
    if (binding.environmentId !== null) {
      throw new VerdalError('remote-workspace-action-unavailable');
    }
    const { connectionId, directory } = binding;
    return current(this.#options.projectFiles.mutate<Kind>(connectionId, directory, mutation));
  }

  /** For the addresses of `fileSchemeUrl`. */
  fileProtocol(address: string): Promise<Response> {
    return answerRemoteFile(address, path => this.#content(path));
  }

  async place(path: string): Promise<WorkspacePlace> {
    const { authority, connections } = this.#options;
    const { chatId, relative } = parseRemoteWorkspacePath(path);
    const binding = authority.binding(chatId);
    const { client, chat } = await authority.context(chatId);
    authority.assertCurrent(binding);
    const { kind } = connections.get(binding.connectionId);
    return {
      chatId,
      relative,
      binding,
      client,
      revertedFrom: chat.revertedFrom ?? null,
      isDirect: kind === 'opencode' && binding.environmentId === null,
      async current(answer) {
        const told = await answer;
        authority.assertCurrent(binding);
        return told;
      },
    };
  }

  async #moveTo(entry: string, to: string): Promise<string> {
    const { chatId, relative: from } = parseRemoteWorkspacePath(entry);
    const target = remoteWorkspacePath(chatId, to);
    if (to === from) return target;
    if (to.startsWith(`${from}/`)) throw new VerdalError('file-entry-into-itself');
    await this.mutate(entry, { kind: 'move', from, to });
    return target;
  }

  /** Byte for byte: the engine's call for texts trims them. */
  async #content(file: string, signal?: AbortSignal): Promise<Uint8Array<ArrayBuffer>> {
    const { relative, binding, client, current } = await this.place(file);
    if (relative === '') throw new VerdalError('remote-file-required');
    const { baseUrl, fetch } = client;
    const path = relative.split('/').map(encodeURIComponent).join('/');
    const location = new URLSearchParams({ 'location[directory]': binding.directory });
    const answer = await current(
      fetch(`${baseUrl}/api/fs/read/${path}?${location}`, abortedBy(signal)),
    );
    if (answer.ok) return current(answer.bytes());
    await answer.body?.cancel();
    throw new VerdalError('remote-file-unavailable');
  }
}

function abortedBy(signal: AbortSignal | undefined): { readonly signal?: AbortSignal } {
  return signal ? { signal } : {};
}

/** The workspace itself is neither moved nor removed. */
function unprotected(entry: string) {
  const place = parseRemoteWorkspacePath(entry);
  if (place.relative === '') throw new VerdalError('file-entry-protected');
  return place;
}

function below(folder: string, name: string): string {
  return folder === '' ? name : `${folder}/${name}`;
}

function folderOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

function nameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}
