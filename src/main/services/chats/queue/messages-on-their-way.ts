/**
 * Remembers what the user sends until an agent has taken it. What was on its way when the application
 * ended waits in the queue of its chat at the next start: no window knows the words any more.
 */
import { z } from 'zod';
import { isOutcomeUnknown } from '../../../../domain/ports/port-errors.ts';
import { readRawProfileSetting, saveProfileSetting } from '../../store/profile-settings.ts';
import type { Store } from '../../store/store.ts';
import { type StoredMessage, type StoredMessageQueue, storedMessage } from './queue-readers.ts';
import { newQueueId } from './queue-state.ts';
import { saveStoredQueue } from './stored-queues.ts';

const PREFIX = 'messageOnItsWay:';

const savedMessage = z.object({ chatId: z.string(), message: z.unknown() });

export class MessagesOnTheirWay {
  readonly #store: Store;
  #isClosed = false;

  constructor(store: Store) {
    this.#store = store;
  }

  /** As `send` ends. A window that hears of a failure gives the words back to the user. */
  async keepWhile(
    chatId: string,
    content: Pick<StoredMessage, 'text' | 'attachments' | 'payload'>,
    send: () => Promise<boolean>,
  ): Promise<boolean> {
    const createdAt = Date.now();
    const message: StoredMessage = { ...content, id: newQueueId(createdAt), createdAt };
    const key = PREFIX + message.id;
    saveProfileSetting(this.#store, key, { chatId, message: { ...message, sentAt: createdAt } });
    try {
      const isTaken = await send();
      this.#store.deleteSetting(key);
      return isTaken;
    } catch (error) {
      if (!this.#isClosed) this.#store.deleteSetting(key);
      else if (!isOutcomeUnknown(error)) saveProfileSetting(this.#store, key, { chatId, message });
      throw error;
    }
  }

  /** The windows are gone: what fails from now on is kept for the next start. */
  close(): void {
    this.#isClosed = true;
  }
}

/** The queues with what was on its way when the application last ended, before all that waited. */
export function withMessagesOnTheirWay(
  store: Store,
  stored: ReadonlyMap<string, StoredMessageQueue>,
): ReadonlyMap<string, StoredMessageQueue> {
  return store.atomic(() => {
    const queues = new Map(stored);
    for (const key of store.settingKeys(PREFIX).toReversed()) {
      const saved = savedMessage.safeParse(readRawProfileSetting(store, key, null)).data;
      const message = storedMessage(saved?.message);
      const chat = saved && store.getChat(saved.chatId);
      if (message && chat && !chat.deletedAt) {
        const queue = queues.get(chat.id) ?? { items: [], paused: null };
        const longer = { ...queue, items: [message, ...queue.items] };
        saveStoredQueue(store, chat.id, longer);
        queues.set(chat.id, longer);
      }
      store.deleteSetting(key);
    }
    return queues;
  });
}
