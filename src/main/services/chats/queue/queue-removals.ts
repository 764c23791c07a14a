import { QUEUE_MAX } from '../../../../domain/chats/message-queue.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { StoredMessage, StoredMessageQueue } from './queue-readers.ts';
import { newQueueId } from './queue-state.ts';

const REMOVAL_RECEIPT_MS = 60_000;
const NOT_PAUSED: Removal['pause'] = { paused: null };

export interface Removal {
  readonly chatId: string;
  readonly message: StoredMessage;
  /** Where the message stood among those that waited. */
  readonly index: number;
  /** How the queue was paused, for the case that it had no other message. */
  readonly pause: Pick<StoredMessageQueue, 'paused' | 'error'>;
}

interface Receipt {
  removal: Removal;
  isUsed: boolean;
  readonly expiresAt: number;
}

/** The removed messages of all chats that the user can still take back. */
export class QueueRemovals {
  /** The oldest first. */
  readonly #receipts = new Map<string, Receipt>();

  keep(removal: Removal): string {
    const now = Date.now();
    for (const [id, { expiresAt }] of this.#receipts) {
      if (expiresAt <= now || this.#receipts.size >= QUEUE_MAX) this.#receipts.delete(id);
    }
    const id = newQueueId(now);
    this.#receipts.set(id, { removal, isUsed: false, expiresAt: now + REMOVAL_RECEIPT_MS });
    return id;
  }

  /** Runs `undo` once for each receipt; one that fails can be tried again. */
  undo(
    receiptId: string,
    chatId: string,
    messageId: string,
    undo: (removal: Removal) => void,
  ): void {
    const receipt = this.#receipts.get(receiptId);
    const isValid =
      receipt?.removal.chatId === chatId &&
      receipt.removal.message.id === messageId &&
      receipt.expiresAt > Date.now();
    if (!isValid) throw new VerdalError('queue-removal-expired');
    if (receipt.isUsed) return;
    undo(receipt.removal);
    receipt.isUsed = true;
  }

  /** The user let the chat's queue go on: what comes back does not pause it again. */
  liftPause(chatId: string): void {
    for (const receipt of this.#receipts.values()) {
      const { removal } = receipt;
      if (removal.chatId === chatId) receipt.removal = { ...removal, pause: NOT_PAUSED };
    }
  }

  forget(chatId: string): void {
    for (const [id, { removal }] of this.#receipts) {
      if (removal.chatId === chatId) this.#receipts.delete(id);
    }
  }
}
