import type { Readable } from 'node:stream';

/** The first bytes of a program's output: one that never stops talking must not fill the memory. */
export class CappedOutput {
  readonly #stream: Readable | null;
  readonly #chunks: Buffer[] = [];
  #room: number;
  #truncated = false;

  constructor(stream: Readable | null, maximum: number) {
    this.#stream = stream;
    this.#room = maximum;
    stream?.on('data', (chunk: Buffer) => this.#add(chunk));
  }

  get bytes(): Buffer {
    return Buffer.concat(this.#chunks);
  }

  /** Some of the output was cut or left unread. */
  get truncated(): boolean {
    return this.#truncated;
  }

  /** Waits no longer for whoever still holds the other end. */
  release(): void {
    if (!this.#stream || this.#stream.closed) return;
    this.#truncated = true;
    this.#stream.destroy();
  }

  #add(chunk: Buffer): void {
    if (chunk.length > this.#room) this.#truncated = true;
    if (this.#room === 0) return;
    // A copy: a view would keep all of the chunk in memory.
    const kept = chunk.length > this.#room ? Buffer.from(chunk.subarray(0, this.#room)) : chunk;
    this.#room -= kept.length;
    this.#chunks.push(kept);
  }
}
