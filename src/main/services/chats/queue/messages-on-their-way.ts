/**
 * Remembers what the user sends until its chat shows it. What was on its way when the application
 * ended waits in the queue of its chat at the next start: no window knows the words any more.
 */
import { z } from 'zod';
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { isOutcomeUnknown } from '../../../../domain/ports/port-errors.ts';
import { isQueuedOnServer } from '../../../../domain/servers/server-tasks.ts';
import { executionTargetOf } from '../../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';
import { readRawProfileSetting, saveProfileSetting } from '../../store/profile-settings.ts';
import type { Store } from '../../store/store.ts';
import { isEchoed } from '../message-echo.ts';
import { type StoredMessage, type StoredMessageQueue, storedMessage } from './queue-readers.ts';
import { newQueueId } from './queue-state.ts';
import { saveStoredQueue } from './stored-queues.ts';

const PREFIX = 'messageOnItsWay:';
/** How far the clock of a server may be behind ours. */
const CLOCK_TOLERANCE_MS = 10 * 60_000;

const savedMessage = z.object({ chatId: z.string(), message: z.unknown() });

/** One that comes from a queue has its id from there. */
type Content = Pick<StoredMessage, 'text' | 'attachments' | 'payload'> & { readonly id?: string };

/** It is needed until both have happened, in whichever order. */
interface KeptCopy {
  readonly chatId: string;
  readonly message: StoredMessage;
  /** The feed's copy is no older. */
  readonly sentAt: number;
  isTaken: boolean;
  isShown: boolean;
}

export class MessagesOnTheirWay {
  readonly #store: Store;
  readonly #copies = new Set<KeptCopy>();
  #isClosed = false;

  constructor(store: Store) {
    this.#store = store;
  }

  /**
   * As `send` ends. Whoever hears of a failure has the words back. A slow agent takes a message long
   * before it stores it: then the copy outlasts this call.
   */
  async keepUntilShown(
    chatId: string,
    { id, text, attachments, payload }: Content,
    send: () => Promise<boolean>,
  ): Promise<boolean> {
    const chat = this.#store.getChat(chatId);
    // A server that keeps the queue itself knows the message by its request.
    if (chat && isQueuedOnServer(chat)) return send();
    const createdAt = Date.now();
    const isLocal = !chat || executionTargetOf(chat.settings).kind === 'local';
    const sentAt = isLocal ? createdAt : createdAt - CLOCK_TOLERANCE_MS;
    const message = { id: id ?? newQueueId(createdAt), createdAt, text, attachments, payload };
    const copy = { chatId, message, sentAt, isTaken: false, isShown: false };
    this.#save(chatId, { ...message, sentAt });
    this.#copies.add(copy);
    try {
      copy.isTaken = await send();
    } catch (error) {
      if (!this.#isClosed) this.#drop(copy);
      else if (!isOutcomeUnknown(error)) this.#save(chatId, message);
      throw error;
    }
    if (!copy.isTaken || copy.isShown) this.#drop(copy);
    return copy.isTaken;
  }

  /** To be told of the messages that have come into the chat's stored feed. */
  shown(chatId: string, messages: readonly MessageRecord[]): void {
    for (const copy of this.#copies) {
      const { message, sentAt } = copy;
      if (copy.chatId !== chatId || !isEchoed(messages, message, sentAt)) continue;
      copy.isShown = true;
      if (copy.isTaken) this.#drop(copy);
    }
  }

  /** The chat is gone for good. */
  forget(chatId: string): void {
    for (const copy of this.#copies) if (copy.chatId === chatId) this.#drop(copy);
  }

  /** The windows are gone: what fails from now on is kept for the next start. */
  close(): void {
    this.#isClosed = true;
  }

  #save(chatId: string, message: StoredMessage): void {
    saveProfileSetting(this.#store, PREFIX + message.id, { chatId, message });
  }

  /** A copy that is left over does no harm; a send that is taken for failed would be repeated. */
  #drop(copy: KeptCopy): void {
    this.#copies.delete(copy);
    try {
      this.#store.deleteSetting(PREFIX + copy.message.id);
    } catch (error) {
      log(`the copy of a message to ${copy.chatId} was not deleted: ${messageOf(error)}`);
    }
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
      const queue = (chat && queues.get(chat.id)) ?? { items: [], paused: null };
      const isQueued = queue.items.some(({ id }) => id === message?.id);
      if (message && chat && !chat.deletedAt && !isQueued && !isShown(store, chat.id, message)) {
        const longer = { ...queue, items: [message, ...queue.items] };
        saveStoredQueue(store, chat.id, longer);
        queues.set(chat.id, longer);
      }
      store.deleteSetting(key);
    }
    return queues;
  });
}

function isShown(store: Store, chatId: string, message: StoredMessage): boolean {
  const { sentAt } = message;
  return sentAt !== undefined && isEchoed(store.listMessages(chatId), message, sentAt);
}
