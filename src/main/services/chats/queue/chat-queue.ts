import type { ChatStatus, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../../domain/chats/chat-rules.ts';
import {
  type MessageQueue,
  QUEUE_MAX,
  QUEUED_TEXT_MAX,
  type QueuedMessage,
} from '../../../../domain/chats/message-queue.ts';
import { isOutcomeUnknown, VerdalError } from '../../../../domain/ports/port-errors.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';
import { isEchoed } from '../message-echo.ts';
import type { StoredMessage, StoredMessageQueue } from './queue-readers.ts';
import type { QueueRemovals } from './queue-removals.ts';
import {
  GOING_ON,
  messageView,
  NO_QUEUE,
  newQueueId,
  queueView,
  UNCONFIRMED,
  unconfirmedMessages,
  WRITE_FAILED,
  waitingMessages,
  withHold,
  withMoved,
  withoutMessage,
  withRestored,
  withReturned,
  withSent,
  withText,
} from './queue-state.ts';
import { type QueueChange, SavedQueue } from './saved-queue.ts';

/** How long a message that is sent now waits for the end of the turn that it stops. */
const STOP_WAIT_MS = 15_000;

export interface MessageQueuesOptions {
  /** Ends when the agent has taken the message. False: the chat was stopped before that. */
  readonly send: (chatId: string, message: StoredMessage) => Promise<boolean>;
  readonly stop: (chatId: string) => Promise<void>;
  /** Null for a chat that is gone or deleted. */
  readonly status: (chatId: string) => ChatStatus | null;
  /** The chat's stored feed: it tells what the agent has got. */
  readonly messages: (chatId: string) => readonly MessageRecord[];
  /** Brings into the stored feed all that the agent has; fails where that can't be read. */
  readonly readSession: (chatId: string) => Promise<void>;
  /** Null: nothing waits any more. */
  readonly persist: (chatId: string, queue: StoredMessageQueue | null) => void;
  readonly changed: (chatId: string, queue: MessageQueue) => void;
}

/** A message that the user wants sent before all others. */
interface UrgentSend {
  readonly messageId: string;
  /** The turn before it is being stopped, which is no reason to pause the queue. */
  isStopping: boolean;
  /** Resolved when the chat is free. */
  readonly free: PromiseWithResolvers<void>;
}

/** Sends what waits in one chat: the first message leaves as soon as the chat is free. */
export class ChatQueue {
  readonly #chatId: string;
  readonly #options: MessageQueuesOptions;
  readonly #removals: QueueRemovals;
  readonly #queue: SavedQueue;
  /** The chat's, as last heard. */
  #status: ChatStatus | null = null;
  #isSendingFirst = false;
  #urgent: UrgentSend | null = null;

  constructor(
    chatId: string,
    options: MessageQueuesOptions,
    removals: QueueRemovals,
    queue = NO_QUEUE,
  ) {
    this.#chatId = chatId;
    this.#options = options;
    this.#removals = removals;
    const { persist, changed } = options;
    this.#queue = new SavedQueue(
      {
        persist: saved => persist(chatId, saved),
        changed: state => changed(chatId, queueView(state)),
      },
      queue,
    );
  }

  get view(): MessageQueue {
    return queueView(this.#queue.state);
  }

  add(content: Pick<StoredMessage, 'text' | 'attachments' | 'payload'>): QueuedMessage {
    const items = this.#itemsWithRoom();
    if (!saysSomething(content)) throw new VerdalError('queued-message-empty');
    assertLength(content.text);
    const createdAt = Date.now();
    const message = { id: newQueueId(createdAt), createdAt, ...content };
    this.#change({ items: [...items, message] });
    return messageView(message);
  }

  /** A message that no longer says anything goes. */
  edit(messageId: string, text: string): void {
    assertLength(text);
    this.#change({ items: withText(this.#queue.state, messageId, text).filter(saysSomething) });
  }

  hold(messageId: string, held: boolean): void {
    this.#change({ items: withHold(this.#queue.state, messageId, held) });
  }

  remove(messageId: string): string | null {
    const { paused, error } = this.#queue.state;
    const waiting = waitingMessages(this.#queue.state);
    const index = waiting.findIndex(({ id }) => id === messageId);
    const message = waiting[index];
    this.#change(withoutMessage(this.#queue.state, messageId));
    if (!message) return null;
    return this.#removals.keep({ chatId: this.#chatId, message, index, pause: { paused, error } });
  }

  undoRemoval(messageId: string, receiptId: string): void {
    this.#removals.undo(receiptId, this.#chatId, messageId, ({ message, index, pause }) => {
      const isNew = this.#itemsWithRoom().length === 0;
      const items = withRestored(this.#queue.state, message, index);
      this.#change({ ...(isNew && pause), items });
    });
  }

  move(messageId: string, index: number): void {
    this.#change({ items: withMoved(this.#queue.state, messageId, index) });
  }

  clear(): void {
    this.#queue.save(NO_QUEUE);
    this.forget();
  }

  resume(): void {
    if (this.#queue.state.paused) this.#queue.save(GOING_ON);
    this.#removals.liftPause(this.#chatId);
    this.#dispatch();
    if (this.#isUnconfirmed) throw new VerdalError('queued-message-unconfirmed');
  }

  manualSend(): void {
    if (this.#queue.state.paused && !this.#queue.attempt(GOING_ON)) return;
    this.#removals.liftPause(this.#chatId);
  }

  /** Drops what the agent turns out to have: after a sudden end it knows more than the stored feed. */
  async checkUnconfirmed(): Promise<void> {
    this.#dropArrived();
    if (unconfirmedMessages(this.#queue.state).length === 0) return;
    await this.#options.readSession(this.#chatId);
    this.#dropArrived();
  }

  async sendNow(messageId: string): Promise<void> {
    if (unconfirmedMessages(this.#queue.state).some(({ id }) => id === messageId)) {
      await this.checkUnconfirmed();
      const hasArrived = !this.#queue.state.items.some(({ id }) => id === messageId);
      if (hasArrived) this.#dispatch();
    }
    const { items, sending } = this.#queue.state;
    const message = items.find(({ id }) => id === messageId);
    if (!message || sending.includes(messageId) || this.#urgent) return;
    if (!this.#queue.attempt({ ...GOING_ON, ...withSent(this.#queue.state, messageId) })) {
      throw new VerdalError(WRITE_FAILED);
    }
    const urgent = { messageId, isStopping: true, free: Promise.withResolvers<void>() };
    this.#urgent = urgent;
    try {
      await this.#send(message, () => this.#stopTurn(urgent));
    } finally {
      this.#urgent = null;
      this.#dispatch();
    }
  }

  statusChanged(status: ChatStatus | null): void {
    const wasBusy = this.#status !== null && isBusy(this.#status);
    this.#status = status;
    this.#dropArrived();
    if (status && isBusy(status)) return;
    this.#urgent?.free.resolve();
    const { items, paused } = this.#queue.state;
    if (this.#urgent?.isStopping || items.length === 0) return;
    const endedBadly = wasBusy && (status === 'stopped' || status === 'error');
    if (!endedBadly) this.#dispatch();
    else if (!paused) this.#queue.record({ paused: status });
  }

  /** What is still being sent finds nothing of its own any more, and leaves the next queue alone. */
  forget(): void {
    this.#removals.forget(this.#chatId);
    this.#queue.forget();
    this.#urgent?.free.resolve();
  }

  close(): void {
    this.#queue.close();
    this.#urgent?.free.resolve();
  }

  get #isUnconfirmed(): boolean {
    return this.#queue.state.error === UNCONFIRMED.error;
  }

  /** What the chat shows was sent, whatever became of the answer to its sending. */
  #dropArrived(): void {
    const unconfirmed = unconfirmedMessages(this.#queue.state);
    if (unconfirmed.length === 0) return;
    const feed = this.#options.messages(this.#chatId);
    const arrived = unconfirmed.filter(({ text, payload, sentAt }) =>
      isEchoed(feed, { text, attachments: payload }, sentAt),
    );
    if (arrived.length === 0) return;
    const items = this.#queue.state.items.filter(item => !arrived.includes(item));
    this.#queue.record({ items, ...(this.#isUnconfirmed && GOING_ON) });
  }

  #dispatch(): void {
    this.#dropArrived();
    const { items, paused } = this.#queue.state;
    const [first] = items;
    if (!first || first.held || paused || this.#isSendingFirst || this.#urgent) return;
    const status = this.#options.status(this.#chatId);
    if (!status || isBusy(status)) return;
    if (first.sentAt !== undefined) {
      this.#queue.record(UNCONFIRMED);
      return;
    }
    // What can't be marked now couldn't be taken out either, and would be sent again.
    if (!this.#queue.attempt(withSent(this.#queue.state, first.id))) return;
    this.#sendFirst(first).catch(error =>
      log(`queue of ${this.#chatId}: a message was not sent: ${messageOf(error)}`),
    );
  }

  async #sendFirst(first: StoredMessage): Promise<void> {
    this.#isSendingFirst = true;
    try {
      await this.#send(first);
    } finally {
      this.#isSendingFirst = false;
      this.#dispatch();
    }
  }

  async #send(message: StoredMessage, prepare?: () => Promise<void>): Promise<void> {
    const { id } = message;
    /** False once the message was removed: then nothing is left to do. */
    const isWanted = () => this.#queue.state.sending.includes(id);
    try {
      if (prepare) await prepare();
      if (!isWanted()) return;
      const isTaken = await this.#options.send(this.#chatId, message);
      if (!isWanted()) return;
      if (isTaken) this.#queue.record(withoutMessage(this.#queue.state, id));
      else this.#returnStopped(id);
    } catch (error) {
      if (isWanted()) {
        const isUnconfirmed = isOutcomeUnknown(error);
        this.#queue.record({
          ...withReturned(this.#queue.state, id, isUnconfirmed),
          paused: 'error',
          error: isUnconfirmed ? UNCONFIRMED.error : messageOf(error),
        });
      }
      throw error;
    }
  }

  /** Stopped before the agent had the message: by the user, or only to let another one go first. */
  #returnStopped(messageId: string): void {
    const returned = withReturned(this.#queue.state, messageId);
    const isOvertaken = this.#urgent !== null && this.#urgent.messageId !== messageId;
    this.#queue.record({
      ...returned,
      paused: returned.paused ?? (isOvertaken ? null : 'stopped'),
    });
  }

  async #stopTurn(urgent: UrgentSend): Promise<void> {
    const status = this.#options.status(this.#chatId);
    if (status && isBusy(status)) {
      const timer = setTimeout(urgent.free.resolve, STOP_WAIT_MS);
      try {
        await this.#options.stop(this.#chatId);
        await urgent.free.promise;
      } finally {
        clearTimeout(timer);
      }
    }
    urgent.isStopping = false;
  }

  /** For what the user changes: a failure is the caller's, and changes nothing. */
  #change(change: QueueChange): void {
    this.#queue.save(change);
    this.#dispatch();
  }

  #itemsWithRoom(): readonly StoredMessage[] {
    const { items } = this.#queue.state;
    if (items.length >= QUEUE_MAX) throw new VerdalError('chat-queue-limit-reached');
    return items;
  }
}

function saysSomething({ text, attachments }: Pick<StoredMessage, 'text' | 'attachments'>) {
  return text.trim() !== '' || attachments.length > 0;
}

function assertLength(text: string): void {
  if (text.length > QUEUED_TEXT_MAX) throw new VerdalError('queued-message-too-long');
}
