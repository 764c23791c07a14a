export const HOST_ACCESS_GRANT_MS = 30 * 60 * 1000;

/** The user's confirmations that one task may run without isolation; each serves once. */
export class HostAccess {
  readonly #caller: () => string;
  /** When each confirmation ends. */
  readonly #confirmed = new Map<string, number>();

  constructor(caller: () => string) {
    this.#caller = caller;
  }

  /** Without an operation it serves any one of the same caller. */
  confirm(operation?: string): void {
    const now = Date.now();
    for (const [key, end] of this.#confirmed) {
      if (end <= now) this.#confirmed.delete(key);
    }
    this.#confirmed.set(this.#keyOf(operation), now + HOST_ACCESS_GRANT_MS);
  }

  /** Uses up the confirmation of the operation, else a general one; false when there is neither. */
  take(operation?: string): boolean {
    const now = Date.now();
    const key = [this.#keyOf(operation), this.#keyOf()].find(
      candidate => (this.#confirmed.get(candidate) ?? 0) > now,
    );
    return key !== undefined && this.#confirmed.delete(key);
  }

  #keyOf(operation?: string): string {
    return JSON.stringify([this.#caller(), operation ?? null]);
  }
}
