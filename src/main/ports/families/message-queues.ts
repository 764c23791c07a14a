/** The messages that the user writes ahead while an agent works. */
import { isListed } from '../../../domain/chats/chat-rules.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { isQueuedOnServer } from '../../../domain/servers/server-tasks.ts';
import { sendableContent } from '../../core/chats/message-files.ts';
import type { UserChatServices } from '../../core/chats/user-chats.ts';
import type { PortHandlers } from '../port-arguments.ts';
import { IpcValidationError } from '../validators/ipc-validate.ts';

type QueueMethods = Pick<
  PortHandlers<'agent'>,
  | 'agent.queues'
  | 'agent.enqueue'
  | 'agent.editQueued'
  | 'agent.holdQueued'
  | 'agent.removeQueued'
  | 'agent.undoQueuedRemoval'
  | 'agent.moveQueued'
  | 'agent.clearQueue'
  | 'agent.resumeQueue'
  | 'agent.sendQueuedNow'
>;

export function messageQueueMethods(services: UserChatServices): QueueMethods {
  const { chats, gates, servers, store, attachmentRegistry } = services;
  const { queues } = chats;
  return {
    'agent.queues': async () => ({
      ...queues.all(),
      // Until the servers are connected, nothing is known of theirs.
      ...servers.running?.remoteAgent.queues.all(),
    }),
    async 'agent.enqueue'(chatId, text, attachments) {
      assertCanWait(chatId);
      await gates.fenceLocalChat(chatId);
      assertCanWait(chatId);
      const content = sendableContent(attachmentRegistry, text, attachments);
      const onServer = await serverQueue(chatId);
      if (onServer) return onServer.enqueue(chatId, text, content.payload);
      return queues.add(chatId, text, content.attachments, content.payload);
    },
    'agent.editQueued': async (id, ...edit) => (await queueOf(id)).edit(id, ...edit),
    'agent.holdQueued': async (id, ...hold) => (await queueOf(id)).hold(id, ...hold),
    async 'agent.removeQueued'(chatId, messageId) {
      const onServer = await serverQueue(chatId);
      if (onServer) return (await onServer.remove(chatId, messageId)) ?? null;
      if (!queues.get(chatId).items.some(({ id }) => id === messageId)) {
        throw new VerdalError('queue-message-no-longer-waiting');
      }
      return queues.remove(chatId, messageId);
    },
    async 'agent.undoQueuedRemoval'(chatId, messageId, receipt) {
      const chat = store.getChat(chatId);
      if (!chat || !isListed(chat)) throw new VerdalError('queue-removal-expired');
      await (await queueOf(chatId)).undoRemoval(chatId, messageId, receipt);
    },
    'agent.moveQueued': async (id, ...move) => (await queueOf(id)).move(id, ...move),
    'agent.clearQueue': async id => (await queueOf(id)).clear(id),
    async 'agent.resumeQueue'(chatId) {
      const onServer = await serverQueue(chatId);
      if (onServer) return onServer.resume(chatId);
      // Whoever is told to check the chat must find all in it that the agent has.
      await queues.checkUnconfirmed(chatId);
      queues.resume(chatId);
    },
    'agent.sendQueuedNow': async (id, messageId) => (await queueOf(id)).sendNow(id, messageId),
  };

  /** For a chat whose messages wait on its server. */
  async function serverQueue(chatId: string) {
    const chat = store.getChat(chatId);
    return chat && isQueuedOnServer(chat) ? (await servers.load()).remoteAgent.queues : null;
  }

  async function queueOf(chatId: string) {
    return (await serverQueue(chatId)) ?? queues;
  }

  function assertCanWait(chatId: string): void {
    const chat = store.getChat(chatId);
    if (!chat || chat.deletedAt) throw new IpcValidationError('unknown chat');
  }
}
