/** Lets a bounded number of subagents work at once; the others wait in the order they came. */
export class SubagentSlots<Item extends { readonly id: string }> {
  /** The calls that hold a slot. */
  readonly #running = new Set<string>();
  #waiting: readonly { readonly key: string; readonly item: Item }[] = [];

  /** True: it may start now. Asking again changes nothing. */
  request(key: string, item: Item, limit: number): boolean {
    if (this.#running.has(key)) return true;
    if (this.waits(item.id)) return false;
    if (this.#waiting.length === 0 && this.#running.size < limit) {
      this.#running.add(key);
      return true;
    }
    this.#waiting = [...this.#waiting, { key, item }];
    return false;
  }

  /** The call has ended: gives those that may start now. */
  finish(key: string, limit: number): readonly Item[] {
    this.#running.delete(key);
    this.#waiting = this.#waiting.filter(entry => entry.key !== key);
    return this.admit(limit);
  }

  /** Gives those that fit under the limit, the oldest first. They hold their slots from now on. */
  admit(limit: number): readonly Item[] {
    const free = Math.max(0, limit - this.#running.size);
    const admitted = this.#waiting.slice(0, free);
    this.#waiting = this.#waiting.slice(free);
    for (const { key } of admitted) this.#running.add(key);
    return admitted.map(({ item }) => item);
  }

  /** The engine has answered or dropped the request itself. */
  drop(id: string): void {
    this.#waiting = this.#waiting.filter(({ item }) => item.id !== id);
  }

  clear(): void {
    this.#running.clear();
    this.#waiting = [];
  }

  waits(id: string): boolean {
    return this.#waiting.some(({ item }) => item.id === id);
  }
}

/** Names the step that delegates; without a call it is known by what else tells it apart. */
export function subagentSlotKey(
  sessionId: string,
  callId: string | undefined,
  fallback: string,
): string {
  return callId ? `${sessionId}:${callId}` : fallback;
}
