/**
 * Starts each chat with its first message once, however often a window asks for it. What is about to
 * happen is on record before it happens, so that this holds even if the application ends in between.
 */
import { hash } from 'node:crypto';
import { chatIdForRequest } from '../../../domain/chats/chat-ids.ts';
import type { ChatRecord, MessageRecord, UserMessage } from '../../../domain/chats/chat-records.ts';
import { isOutcomeUnknown, VerdalError } from '../../../domain/ports/port-errors.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { InFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../log/log.ts';
import type { Store } from '../store/store.ts';
import { FirstMessages } from './first-messages.ts';
import {
  type ChatStartReceipt,
  mayHaveSent,
  type StartCancellation,
  StartReceipts,
} from './start-receipts.ts';

export type { StartCancellation } from './start-receipts.ts';

export interface ChatStartRequest {
  /** The window's name for the attempt; the new chat takes it as its own id. */
  readonly requestId: string;
  readonly settings: TaskSettings;
  /** Stands in the feed until the engine's own copy of it does. */
  readonly message: UserMessage;
}

export interface ChatStartSteps {
  /** Gives the same chat when it is asked again with the request id. */
  readonly create: () => ChatRecord | Promise<ChatRecord>;
  /**
   * Ends when the agent has taken the message; false: it has not, and never will. Once the message is
   * taken this must not fail for another reason: a start that failed may be made again.
   */
  readonly send: (chat: ChatRecord) => Promise<boolean>;
  /** Takes back a chat whose start was called off while it was created. */
  readonly cancel: (chat: ChatRecord, mode: StartCancellation) => void | Promise<void>;
}

interface StartAttempt {
  readonly requestId: string;
  readonly digest: string;
  readonly message: UserMessage;
}

const CANCELLED = 'chat-start-cancelled';
const FAILED = { phase: 'failed' } as const;

export class ChatStarts {
  readonly #store: Store;
  readonly #receipts: StartReceipts;
  readonly #firstMessages: FirstMessages;
  readonly #running = new InFlight<ChatRecord>();
  #isClosed = false;

  constructor(store: Store) {
    this.#store = store;
    this.#receipts = new StartReceipts(store);
    this.#firstMessages = new FirstMessages(this.#receipts);
  }

  async start(request: ChatStartRequest, steps: ChatStartSteps): Promise<ChatRecord> {
    const { requestId } = request;
    if (chatIdForRequest(requestId) === null) throw new VerdalError('invalid-chat-request-id');
    const digest = digestOf(request);
    const earlier = this.#receipts.read(requestId);
    if (earlier && earlier.phase !== 'failed' && earlier.digest !== digest) {
      throw new VerdalError('create-request-conflict');
    }
    const running = this.#running.pending(requestId);
    if (running) return running;
    if (earlier?.phase === 'cancelled') throw new VerdalError(CANCELLED);
    if (earlier && mayHaveSent(earlier.phase)) throw new VerdalError('chat-start-outcome-unknown');
    if (earlier?.phase === 'accepted') return this.#startedChat(earlier.chatId ?? requestId);

    // The message keeps the time at which the user first sent it.
    const message = earlier?.message ?? request.message;
    this.#receipts.write(requestId, { digest, message, phase: 'creating' });
    return this.#running.run(requestId, () => this.#run({ requestId, digest, message }, steps));
  }

  /** True: a start was under way, or is not to be repeated, and this is on record. */
  cancel(chatId: string, mode: StartCancellation = 'stop'): boolean {
    const receipt = this.#receipts.read(chatId);
    if (!receipt) return false;
    const { digest, phase } = receipt;
    const isOver = phase === 'accepted' || phase === 'failed' || this.#isLeft(chatId);
    if (isOver && mode !== 'purge') return false;
    this.#receipts.write(chatId, { digest, chatId, phase: 'cancelled', cancellation: mode });
    return true;
  }

  /** Throws "chat-start-cancelled" once the start was called off; to be asked after every wait. */
  assertActive(requestId: string): void {
    if (this.#receipts.read(requestId)?.phase === 'cancelled') throw new VerdalError(CANCELLED);
  }

  /** The feed with the first message that is still on its way. `broadcast`: every window gets it. */
  messages(
    chatId: string,
    feed: readonly MessageRecord[],
    broadcast = false,
  ): readonly MessageRecord[] {
    return this.#firstMessages.merged(chatId, feed, broadcast);
  }

  /** Whether a change of a user's message has to reach the windows as a whole feed. */
  needsHistoryMerge(chatId: string): boolean {
    return this.#firstMessages.needsMerge(chatId);
  }

  /** The chat is gone, and with it what it showed. */
  forgetHistory(chatId: string): void {
    this.#firstMessages.forget(chatId);
  }

  /** Lets go of what old starts no longer need; once at every start of the application. */
  sweep(): void {
    this.#receipts.sweep();
  }

  /** The windows are gone: what fails to be sent from now on can't go back to them, and is kept here. */
  close(): void {
    this.#isClosed = true;
  }

  async #run(attempt: StartAttempt, steps: ChatStartSteps): Promise<ChatRecord> {
    const { requestId, digest, message } = attempt;
    const chat = await this.#created(attempt, steps);
    const chatId = chat.id;
    this.#receipts.write(requestId, { digest, message, phase: 'sending', chatId });
    try {
      if (!(await steps.send(chat))) throw new VerdalError(CANCELLED);
    } catch (error) {
      const isShown = this.#receipts.read(requestId)?.phase === 'accepted';
      const shown = isShown ? this.#store.getChat(chatId) : null;
      if (shown) return shown;
      const isKept = isOutcomeUnknown(error) || this.#isClosed;
      const outcome = isKept ? ({ phase: 'unknown', message } as const) : FAILED;
      this.#settle(requestId, { digest, chatId, ...outcome });
      throw error;
    }
    this.assertActive(requestId);
    if (this.#receipts.read(requestId)?.phase !== 'accepted') {
      this.#settle(requestId, { digest, message, chatId, phase: 'accepted' });
    }
    return this.#store.getChat(chatId) ?? chat;
  }

  async #created({ requestId, digest }: StartAttempt, steps: ChatStartSteps): Promise<ChatRecord> {
    let chat: ChatRecord;
    try {
      chat = await steps.create();
    } catch (error) {
      if (!isOutcomeUnknown(error)) this.#settle(requestId, { digest, ...FAILED });
      throw error;
    }
    const receipt = this.#receipts.read(requestId);
    if (receipt?.phase !== 'cancelled') return chat;
    await steps.cancel(chat, receipt.cancellation ?? 'remove');
    throw new VerdalError(CANCELLED);
  }

  /**
   * Nobody waits for the start any more, and its chat is there: whoever stops or removes that means
   * what came later. The first message stays, whatever became of it.
   */
  #isLeft(chatId: string): boolean {
    return !this.#running.pending(chatId) && this.#store.getChat(chatId) !== null;
  }

  /** Where the outcome can't be written, the record before it stands, which never sends twice. */
  #settle(requestId: string, receipt: ChatStartReceipt): void {
    const { phase, cancellation } = this.#receipts.read(requestId) ?? {};
    // A message that may have arrived is still shown, unless its chat goes for good.
    const isKept = receipt.phase === 'unknown' && cancellation !== 'purge';
    if (phase === 'cancelled' && !isKept) return;
    try {
      this.#receipts.write(requestId, receipt);
    } catch (error) {
      log(`the outcome of ${requestId} was not saved: ${messageOf(error)}`);
    }
  }

  #startedChat(chatId: string): ChatRecord {
    const chat = this.#store.getChat(chatId);
    if (!chat) throw new VerdalError(CANCELLED);
    return chat;
  }
}

function digestOf({ settings, message }: ChatStartRequest): string {
  const { text, attachments } = message;
  const asked = { settings, text, attachments: attachments.map(({ id }) => id) };
  return hash('sha256', JSON.stringify(asked));
}
