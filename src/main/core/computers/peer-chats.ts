/** What a computer that drives this one does in its chats, fenced as for this computer's own window. */
import { stat } from 'node:fs/promises';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { RemoteError } from '../../../domain/computers/remote-error.ts';
import { isQueuedOnServer } from '../../../domain/servers/server-tasks.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { IpcValidationError } from '../../ports/validators/ipc-validate.ts';
import { enforceTaskSettingsLimits, taskSettings } from '../../ports/validators/task-settings.ts';
import type { PeerHost } from '../../services/computers/host/peer-host.ts';
import type { FolderGrants } from '../../services/files/folder-grants.ts';
import { type MessageContent, sendableContent } from '../chats/message-files.ts';
import { createChat, sendByHand, type UserChatServices } from '../chats/user-chats.ts';

export interface PeerChatServices extends UserChatServices {
  readonly grants: Pick<FolderGrants, 'add'>;
}

export function peerChatOperations(
  services: PeerChatServices,
): Pick<
  PeerHost,
  | 'messages'
  | 'configure'
  | 'send'
  | 'createChat'
  | 'compact'
  | 'stop'
  | 'revertPreview'
  | 'revert'
  | 'unrevert'
  | 'fork'
  | 'answerQuestion'
  | 'answerPermission'
> {
  const { agent, chats, gates, grants, servers, store, attachmentRegistry } = services;
  const forChat = (chatId: string) => chats.execution.forChat(chatId);
  return {
    messages: async chatId => chats.starts.messages(chatId, await forChat(chatId).messages(chatId)),

    async configure(chatId, requested, guard, expected, strictLimits) {
      if (strictLimits) assertWithinLimits(requested);
      const settings = taskSettings(requested);
      const { projectPath, folders } = settings;
      const isNewProject = projectPath !== known(chatId).settings.projectPath;
      if (projectPath && isNewProject && !folders.some(({ path }) => path === projectPath)) {
        throw new Error('project-folder-not-granted');
      }
      if (executionTargetOf(settings).kind !== 'local') {
        throw new Error('execution-target-is-immutable');
      }
      const service = await agent.load();
      await service.updateSettings(chatId, settings, async next => {
        guard();
        // Both in today's form: a field that one side doesn't know is no difference.
        if (formOf(known(chatId).settings) !== formOf(expected)) {
          throw new RemoteError('remote-control-settings-stale');
        }
        for (const { path } of next.folders) {
          if (!(await stat(path)).isDirectory()) throw new Error('invalid-folder');
          guard();
          const refusal = grants.add(path);
          if (refusal) throw new Error(refusal);
        }
        const granted = await gates.grantedFolders(next, true);
        guard();
        return granted;
      });
    },

    async send(chatId, text, attachments, now) {
      const chat = known(chatId);
      const { status } = chat;
      const content = contentOf(text, attachments);
      if (isQueuedOnServer(chat)) {
        const { queues } = (await servers.load()).remoteAgent;
        const { id } = await queues.enqueue(chatId, text, content.payload);
        if (now) await queues.sendNow(chatId, id);
        return { queued: !now };
      }
      if (!isBusy(status)) {
        await sendNow(chatId, content);
        return { queued: false };
      }
      const { id } = chats.queues.add(chatId, text, content.attachments, content.payload);
      if (now) await chats.queues.sendNow(chatId, id);
      return { queued: !now };
    },

    async createChat(likeChatId, text, attachments) {
      const like = taskSettings(known(likeChatId).settings);
      const content = contentOf(text, attachments);
      const { id } = await createChatLike(like);
      chats.titles.watch(id);
      await sendNow(id, content);
      return id;
    },

    compact: chatId => forChat(chatId).compact(chatId),
    stop: chatId => forChat(chatId).stop(chatId),
    revertPreview: (chatId, messageId) => forChat(chatId).revertPreview(chatId, messageId),
    async revert(chatId, messageId) {
      await forChat(chatId).revert(chatId, messageId);
    },
    async unrevert(chatId) {
      await forChat(chatId).unrevert(chatId);
    },
    fork: async (chatId, messageId) => (await forChat(chatId).fork(chatId, messageId)).id,
    answerQuestion: (chatId, ...answer) => forChat(chatId).answerQuestion(chatId, ...answer),
    answerPermission: (chatId, ...answer) =>
      forChat(chatId).answerPermission(chatId, ...answer, ''),
  };

  /** It gets what the user has given to the other chat, and no more: nothing is left to ask. */
  async function createChatLike(settings: TaskSettings): Promise<ChatRecord> {
    if (executionTargetOf(settings).kind === 'remote') return createChat(services, settings);
    const fenced = await gates.fenceLocalTask(settings);
    const granted = await gates.grantedFolders(fenced, true);
    return (await agent.load()).createChat(gates.gateIsolation(granted, settings));
  }

  function known(chatId: string): ChatRecord {
    const chat = store.getChat(chatId);
    if (!chat) throw new RemoteError('unknown-chat');
    return chat;
  }

  function contentOf(text: string, ids: readonly string[]): MessageContent {
    const files = ids.flatMap(id => attachmentRegistry.resolve(id) ?? []);
    const shown = files.map(({ id, name, kind, size, preview }) => {
      return { id, name, kind, size, ...(preview !== undefined && { preview }) };
    });
    return sendableContent(attachmentRegistry, text, shown);
  }

  async function sendNow(chatId: string, content: MessageContent): Promise<void> {
    const isTaken = await chats.onTheirWay.keepUntilShown(chatId, content, () =>
      sendByHand(services, chatId, content.text, content.payload),
    );
    // Somebody stopped the chat first: the message is nowhere.
    if (!isTaken) throw new RemoteError('chat-stopped');
  }
}

function assertWithinLimits(settings: unknown): void {
  try {
    enforceTaskSettingsLimits(settings);
  } catch (error) {
    if (!(error instanceof IpcValidationError)) throw error;
    throw new RemoteError('remote-control-settings-limit', { cause: error });
  }
}

function formOf(settings: unknown): string {
  return JSON.stringify(taskSettings(settings));
}
