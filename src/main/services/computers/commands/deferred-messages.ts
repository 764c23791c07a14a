/**
 * Messages for computers that are away. Each is sent once: right before it goes out it moves to the
 * list of those that may have arrived, and there only the other computer's receipt settles it.
 */
import { randomUUID } from 'node:crypto';
import type { DeferredMessage } from '../../../../domain/computers/deferred-message.ts';
import type { Presence } from '../../../../domain/computers/devices.ts';
import {
  DEFERRED_PER_COMPUTER,
  DEFERRED_TOTAL_MAX,
  DEFERRED_TTL_MS,
} from '../../../../domain/computers/limits.ts';
import type { PeerOutcome } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';

/** The computer could not be reached: the message waits for the next time. */
const OUT_OF_REACH = /^remote-control-(?:peer|relay|channel|timeout|handshake)/;

export interface DeferredLists {
  readonly deferred: readonly DeferredMessage[];
  /** Taken off the other list right before they were sent. */
  readonly deferredInFlight: readonly DeferredMessage[];
}

export interface DeferredMessagesOptions {
  readonly stored: () => DeferredLists;
  /** One write for both lists. Fails, and changes nothing, when it can't be done. */
  readonly save: (lists: Partial<DeferredLists>) => void;
  readonly publish: () => void;
  /** Fails for a computer that can't be driven. */
  readonly assertPeer: (deviceId: string) => void;
  readonly presence: (deviceId: string) => Presence | undefined;
  readonly isActive: () => boolean;
  readonly isAllowed: (deviceId: string) => boolean;
  readonly send: (message: DeferredMessage, beforeDispatch: () => boolean) => Promise<PeerOutcome>;
  /** Tells the windows what became of a message that may have arrived. */
  readonly recover: (message: DeferredMessage) => Promise<void>;
}

interface Flush {
  isWantedAgain: boolean;
}

export class DeferredMessages {
  readonly #options: DeferredMessagesOptions;
  readonly #flushes = new Map<string, Flush>();
  readonly #sending = new Set<string>();

  constructor(options: DeferredMessagesOptions) {
    this.#options = options;
  }

  /** The oldest first. */
  get messages(): readonly DeferredMessage[] {
    return [...this.#waiting, ...this.#inFlight].toSorted((a, b) => a.createdAt - b.createdAt);
  }

  get sendingIds(): readonly string[] {
    return [...this.#sending];
  }

  /** Of those that may have arrived before this application ended. */
  get checkingIds(): readonly string[] {
    return this.#inFlight.flatMap(({ id }) => (this.#sending.has(id) ? [] : id));
  }

  defer(deviceId: string, chatId: string, text: string): void {
    const { assertPeer, save, publish, presence } = this.#options;
    assertPeer(deviceId);
    if (text.trim() === '') throw new RemoteError('remote-control-empty-message');
    const kept = this.messages;
    const forComputer = kept.filter(message => message.deviceId === deviceId);
    if (kept.length >= DEFERRED_TOTAL_MAX || forComputer.length >= DEFERRED_PER_COMPUTER) {
      throw new RemoteError('remote-control-deferred-limit');
    }
    const createdAt = Date.now();
    const expiresAt = createdAt + DEFERRED_TTL_MS;
    const message = { id: randomUUID(), deviceId, chatId, text, createdAt, expiresAt };
    save({ deferred: [...this.#waiting, message], deferredInFlight: this.#inFlight });
    publish();
    const state = presence(deviceId);
    if (state === 'online' || state === 'busy') void this.flush(deviceId);
  }

  cancel(id: string): void {
    if (this.#sending.has(id) || this.#inFlight.some(message => message.id === id)) {
      throw new RemoteError('remote-control-deferred-sending');
    }
    if (!this.#isWaiting(id)) throw new RemoteError('remote-control-deferred-unavailable');
    this.#options.save({ deferred: without(this.#waiting, id) });
    this.#options.publish();
  }

  /** The computer can be reached: settles what may have arrived there, then sends what waits. */
  async flush(deviceId: string): Promise<void> {
    const { isActive } = this.#options;
    if (!isActive()) return;
    const running = this.#flushes.get(deviceId);
    if (running) {
      running.isWantedAgain = true;
      return;
    }
    const flush: Flush = { isWantedAgain: false };
    this.#flushes.set(deviceId, flush);
    try {
      do {
        flush.isWantedAgain = false;
        await this.#settle(deviceId);
        await this.#sendWaiting(deviceId);
      } while (flush.isWantedAgain && isActive());
    } catch (error) {
      log(`remote-control: deferred to ${deviceId}: ${messageOf(error)}`);
    } finally {
      this.#flushes.delete(deviceId);
    }
  }

  get #waiting(): readonly DeferredMessage[] {
    return this.#options.stored().deferred.filter(isLive);
  }

  get #inFlight(): readonly DeferredMessage[] {
    return this.#options.stored().deferredInFlight.filter(isLive);
  }

  #isWaiting(id: string): boolean {
    return this.#waiting.some(message => message.id === id);
  }

  #mayReach(deviceId: string): boolean {
    return this.#options.isActive() && this.#options.isAllowed(deviceId);
  }

  async #settle(deviceId: string): Promise<void> {
    for (const message of this.#inFlight.filter(each => each.deviceId === deviceId)) {
      if (!this.#mayReach(deviceId)) return;
      await this.#options.recover(message);
      this.#landed(message);
      this.#options.publish();
    }
  }

  async #sendWaiting(deviceId: string): Promise<void> {
    for (const message of this.#waiting.filter(each => each.deviceId === deviceId)) {
      if (!this.#mayReach(deviceId)) return;
      if (!this.#isWaiting(message.id)) continue;
      this.#sending.add(message.id);
      this.#options.publish();
      try {
        if (!(await this.#send(message))) return;
      } finally {
        this.#sending.delete(message.id);
        this.#options.publish();
      }
    }
  }

  /** False while the computer is out of reach. */
  async #send(message: DeferredMessage): Promise<boolean> {
    const { id, deviceId } = message;
    let isDispatched = false;
    const { state, error } = await this.#options.send(message, () => {
      // Taken back, or the computer was, while the channel opened.
      if (!this.#mayReach(deviceId) || !this.#isWaiting(id)) return false;
      this.#options.save({
        deferred: without(this.#waiting, id),
        deferredInFlight: [...this.#inFlight, message],
      });
      isDispatched = true;
      return true;
    });
    if (isDispatched) this.#landed(message);
    else if (state === 'rejected' && OUT_OF_REACH.test(error ?? '')) return false;
    else if (this.#mayReach(deviceId)) {
      this.#options.save({ deferred: without(this.#waiting, id) });
    }
    return true;
  }

  /** Its outcome was told, whatever it was. */
  #landed({ id }: DeferredMessage): void {
    this.#options.save({ deferredInFlight: without(this.#inFlight, id) });
  }
}

function isLive({ expiresAt }: DeferredMessage): boolean {
  return expiresAt > Date.now();
}

function without(messages: readonly DeferredMessage[], id: string): readonly DeferredMessage[] {
  return messages.filter(message => message.id !== id);
}
