/**
 * Lets work that waited find out that it has been overtaken: it captures a check before it waits and
 * runs it before it applies its result.
 */
export class OperationEpochs<Key = string> {
  readonly #errorText: string;
  readonly #versions = new Map<Key, number>();
  #sequence = 0;
  /** The version of every key that has none of its own. */
  #baseline = 0;
  #closed = false;

  constructor(errorText: string) {
    this.#errorText = errorText;
  }

  version(key: Key): number {
    return this.#versions.get(key) ?? this.#baseline;
  }

  /** Gives a check that throws once the operations of the key have been cancelled. */
  capture(key: Key): () => void {
    const version = this.version(key);
    this.#versions.set(key, version);
    return () => this.assert(key, version);
  }

  isCurrent(key: Key, version: number): boolean {
    return !this.#closed && this.version(key) === version;
  }

  assert(key: Key, version: number): void {
    if (!this.isCurrent(key, version)) throw new Error(this.#errorText);
  }

  /** Cancels what runs for the key. */
  advance(key: Key): void {
    this.#sequence += 1;
    this.#versions.set(key, this.#sequence);
  }

  invalidateAll(): void {
    this.#sequence += 1;
    this.#baseline = this.#sequence;
    this.#versions.clear();
  }

  /** Cancels what runs for keys that are no longer among `keys`. */
  retain(keys: ReadonlySet<Key>): void {
    for (const key of [...this.#versions.keys()]) {
      if (!keys.has(key)) this.advance(key);
    }
  }

  /** Cancels everything, for good. */
  close(): void {
    this.#closed = true;
    this.invalidateAll();
  }
}
