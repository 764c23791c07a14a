/** The sends that are on their way in each chat, so that a stop or a removal can call them off. */

export interface DispatchIntent {
  /** To be asked after every wait: false, and the message must not leave. */
  valid(): boolean;
  /** Settles when the sends that were open before this one are closed. */
  readonly earlier: Promise<unknown>;
  close(): void;
}

interface OpenDispatch {
  readonly closed: Promise<void>;
  cancelled: boolean;
}

export class Dispatches {
  readonly #open = new Map<string, Set<OpenDispatch>>();
  #count = 0;
  #disposed = false;

  /** How many were ever opened. */
  get count(): number {
    return this.#count;
  }

  get disposed(): boolean {
    return this.#disposed;
  }

  isOpen(chatId: string): boolean {
    return this.#open.has(chatId);
  }

  open(chatId: string): DispatchIntent {
    const open = this.#open.get(chatId) ?? new Set();
    const earlier = Promise.all([...open].map(({ closed }) => closed));
    const { promise: closed, resolve } = Promise.withResolvers<void>();
    const dispatch: OpenDispatch = { closed, cancelled: false };
    this.#open.set(chatId, open.add(dispatch));
    this.#count++;
    return {
      valid: () => !this.#disposed && !dispatch.cancelled,
      earlier,
      close: () => {
        if (open.delete(dispatch) && open.size === 0) this.#open.delete(chatId);
        resolve();
      },
    };
  }

  cancel(chatId: string): void {
    for (const dispatch of this.#open.get(chatId) ?? []) dispatch.cancelled = true;
  }

  dispose(): void {
    this.#disposed = true;
  }
}
