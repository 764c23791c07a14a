/** The messages that the user writes ahead while an agent works. */
import { isListed } from '../../../domain/chats/chat-rules.ts';
import { assertWorksHere } from '../../../domain/ports/not-available.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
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
  const { chats, gates, store, attachmentRegistry } = services;
  const { queues } = chats;
  return {
    'agent.queues': async () => queues.all(),
    async 'agent.enqueue'(chatId, text, attachments) {
      assertCanWait(chatId);
      await gates.fenceLocalChat(chatId);
      assertCanWait(chatId);
      const content = sendableContent(attachmentRegistry, text, attachments);
      return queues.add(chatId, text, content.attachments, content.payload);
    },
    'agent.editQueued': async (...message) => queues.edit(...message),
    'agent.holdQueued': async (...message) => queues.hold(...message),
    async 'agent.removeQueued'(chatId, messageId) {
      if (!queues.get(chatId).items.some(({ id }) => id === messageId)) {
        throw new VerdalError('queue-message-no-longer-waiting');
      }
      return queues.remove(chatId, messageId);
    },
    async 'agent.undoQueuedRemoval'(chatId, messageId, receipt) {
      const chat = store.getChat(chatId);
      if (!chat || !isListed(chat)) throw new VerdalError('queue-removal-expired');
      queues.undoRemoval(chatId, messageId, receipt);
    },
    'agent.moveQueued': async (...message) => queues.move(...message),
    'agent.clearQueue': async chatId => queues.clear(chatId),
    async 'agent.resumeQueue'(chatId) {
      // Whoever is told to check the chat must find all in it that the agent has.
      await queues.checkUnconfirmed(chatId);
      queues.resume(chatId);
    },
    'agent.sendQueuedNow': (chatId, messageId) => queues.sendNow(chatId, messageId),
  };

  function assertCanWait(chatId: string): void {
    const chat = store.getChat(chatId);
    if (!chat || chat.deletedAt) throw new IpcValidationError('unknown chat');
    assertWorksHere(chat.settings);
  }
}
