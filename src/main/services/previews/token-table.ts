/** What is served under which token. A full table lets go of the entry that has rested longest. */
export class TokenTable<Entry> {
  readonly #entries = new Map<string, Entry>();
  readonly #limit: number;

  constructor(limit: number) {
    this.#limit = limit;
  }

  get(token: string): Entry | undefined {
    return this.#entries.get(token);
  }

  /** The token of the entry that fits. */
  find(fits: (entry: Entry) => boolean): string | undefined {
    return this.#entries.entries().find(([, entry]) => fits(entry))?.[0];
  }

  delete(token: string): void {
    this.#entries.delete(token);
  }

  /** The entry is the youngest then, whether it was there or not. */
  put(token: string, entry: Entry): void {
    this.#entries.delete(token);
    this.#entries.set(token, entry);
    const [oldest] = this.#entries.keys();
    if (oldest !== undefined && this.#entries.size > this.#limit) this.#entries.delete(oldest);
  }

  /** An entry that was let go meanwhile doesn't come back. */
  touch(token: string): void {
    const entry = this.#entries.get(token);
    if (entry !== undefined) this.put(token, entry);
  }
}
