/** Tells a computer that drives this application what its own windows are told. */
import type { StreamEvent } from '../../../../domain/ports/port-events.ts';
import { PushTimer, type WhenClear } from './push-timer.ts';

const BATCH_MS = 80;
const WAITING_MAX = 2000;

export interface PortEventFeedOptions {
  readonly whenClear: WhenClear;
  /** False when the event could not be sent. */
  readonly send: (event: { readonly type: 'port'; readonly event: StreamEvent }) => boolean;
  /** Events were lost: the other side reads the state anew. */
  readonly sendResync: () => void;
  /** Whether the device may still drive this computer. */
  readonly isAllowed: () => boolean;
}

export class PortEventFeed {
  readonly #options: PortEventFeedOptions;
  readonly #timer: PushTimer;
  /** Of a message that streams only the newest state counts, where that stands. */
  readonly #waiting = new Map<string | symbol, StreamEvent>();
  #isOn = false;
  #hasLost = false;

  constructor(options: PortEventFeedOptions) {
    this.#options = options;
    this.#timer = new PushTimer(BATCH_MS, options.whenClear, () => this.#flush());
  }

  switch(on: boolean): void {
    this.#isOn = on;
    if (on) return;
    this.#forget();
    this.#timer.stop();
  }

  add(event: StreamEvent): void {
    if (!this.#isOn) return;
    const key = messageKey(event) ?? Symbol();
    this.#waiting.delete(key);
    this.#waiting.set(key, event);
    if (this.#waiting.size > WAITING_MAX) {
      this.#forget();
      this.#hasLost = true;
    }
    this.#timer.start();
  }

  #flush(): void {
    const { send, sendResync, isAllowed } = this.#options;
    if (!isAllowed()) {
      this.switch(false);
      return;
    }
    const events = [...this.#waiting.values()];
    const hasLost = this.#hasLost;
    this.#forget();
    if (hasLost) sendResync();
    if (!events.every(event => send({ type: 'port', event }))) sendResync();
  }

  #forget(): void {
    this.#waiting.clear();
    this.#hasLost = false;
  }
}

function messageKey(streamed: StreamEvent): string | undefined {
  if (streamed.port !== 'agent' || streamed.event.type !== 'message.updated') return undefined;
  const { chatId, message } = streamed.event;
  return `${chatId}\0${message.id}`;
}
