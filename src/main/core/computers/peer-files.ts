/** The files of a chat, for a computer that shows it: those in its folders, and no others. */
import { realpath } from 'node:fs/promises';
import { RemoteError } from '../../../domain/computers/remote-error.ts';
import { repoPath } from '../../ports/validators/git.ts';
import type { PeerHost } from '../../services/computers/host/peer-host.ts';
import { FileAccessError } from '../../services/files/file-access.ts';
import { workFolderPath } from '../../services/files/work-folders.ts';
import { findFiles, readTextInside } from '../../services/files/workspace-files.ts';
import type { Services } from '../create-services.ts';

const FILE_BYTES_MAX = 1_000_000;

type FileServices = Pick<Services, 'store' | 'access' | 'agent' | 'attachmentRegistry'>;

export function peerFileOperations({
  store,
  access,
  agent,
  attachmentRegistry,
}: FileServices): Pick<
  PeerHost,
  'findFiles' | 'readFile' | 'attachPath' | 'taskChanges' | 'taskDiff' | 'registerAttachment'
> {
  return {
    async findFiles(chatId, root, query) {
      return findFiles(await resolve(chatId, root), query);
    },
    async readFile(chatId, path) {
      const roots = await rootsOf(chatId);
      const content = await readTextInside(path, roots, FILE_BYTES_MAX);
      if (!content) throw new RemoteError('forbidden');
      return content;
    },
    async attachPath(chatId, path) {
      return attachmentRegistry.fromPaths([await resolve(chatId, path)]);
    },
    taskChanges: async chatId => (await agent.load()).taskChanges(chatId),
    async taskDiff(chatId, folder, file) {
      const service = await agent.load();
      const { folders } = await service.taskChanges(chatId);
      if (!folders.some(({ root }) => root === folder)) throw new RemoteError('forbidden');
      return service.taskDiff(chatId, folder, repoPath(file));
    },
    async registerAttachment(name, bytes) {
      const attachment = await attachmentRegistry.fromBytes(name, bytes);
      if (!attachment) throw new Error('attachment-unavailable');
      return attachment;
    },
  };

  /** The real path of what lies in one of the chat's folders. */
  async function resolve(chatId: string, path: string): Promise<string> {
    try {
      return await access.resolve(path, await rootsOf(chatId));
    } catch (error) {
      if (error instanceof FileAccessError) throw new RemoteError('forbidden');
      throw error;
    }
  }

  async function rootsOf(chatId: string): Promise<readonly string[]> {
    const chat = store.getChat(chatId);
    if (!chat) throw new RemoteError('unknown-chat');
    const workFolder = workFolderPath(await access.workRoot(), chatId);
    const folders = [...chat.settings.folders.map(({ path }) => path), workFolder];
    const places = await Promise.all(folders.map(path => realpath(path).catch(() => null)));
    return places.filter(place => place !== null);
  }
}
