/**
 * One chat at a time drives the desktop. It lets go when it has done nothing for a while, when it
 * stops working, and when the user presses the stop key.
 */
import type { StopKey } from '../../../../shell/shell.ts';

const DESKTOP_LOCK_IDLE_MS = 90_000;
const BUSY =
  'Рабочим столом сейчас управляет другая задача. Подождите, пока она закончит, или остановите её';

export interface DesktopLockOptions {
  readonly log: (line: string) => void;
  readonly idleMs?: number | undefined;
  readonly stopKey?: StopKey | undefined;
  /** The stop key ended the control of this chat. */
  readonly onStop?: ((chatId: string) => void) | undefined;
}

export class DesktopLock {
  readonly #options: DesktopLockOptions;
  readonly #idleMs: number;
  #holder: string | null = null;
  #lastAt = 0;
  #generation = 0;
  #idle: NodeJS.Timeout | undefined;

  constructor(options: DesktopLockOptions) {
    this.#options = options;
    this.#idleMs = options.idleMs ?? DESKTOP_LOCK_IDLE_MS;
  }

  get holder(): string | null {
    return this.#holder;
  }

  /** Another one means that there was a stop: what was allowed before it must not run. */
  get generation(): number {
    return this.#generation;
  }

  /** Null once the desktop belongs to the chat and the stop key is armed, else why it can't. */
  async acquire(chatId: string): Promise<string | null> {
    const isTaken = this.#holder !== null && this.#holder !== chatId;
    if (isTaken && Date.now() - this.#lastAt < this.#idleMs) return BUSY;
    const isNew = this.#holder !== chatId;
    this.#holder = chatId;
    this.touch();
    if (!isNew) return null;
    this.#options.log(`host-bridge: desktop taken by chat ${chatId}`);
    await this.armStopKey();
    return null;
  }

  /** The holder did something: its idle time begins anew. */
  touch(): void {
    if (this.#holder === null) return;
    this.#lastAt = Date.now();
    clearTimeout(this.#idle);
    this.#idle = setTimeout(() => this.release(), this.#idleMs).unref();
  }

  release(): void {
    clearTimeout(this.#idle);
    if (this.#holder === null) return;
    this.#options.log(`host-bridge: desktop released by chat ${this.#holder}`);
    this.#holder = null;
    void this.disarmStopKey();
  }

  /** Gives the chat that held the desktop. */
  stop(): string | null {
    const holder = this.#holder;
    this.#generation += 1;
    this.release();
    return holder;
  }

  async armStopKey(): Promise<void> {
    const { stopKey, log, onStop } = this.#options;
    if (this.#holder === null || !stopKey) return;
    const isArmed = await stopKey
      .arm(() => {
        const stopped = this.stop();
        if (stopped === null) return;
        log(`host-bridge: stop key pressed, chat ${stopped} stopped`);
        onStop?.(stopped);
      })
      .catch(() => false);
    if (!isArmed) log('host-bridge: stop key could not be registered');
  }

  async disarmStopKey(): Promise<void> {
    await this.#options.stopKey?.disarm().catch(() => {});
  }
}
