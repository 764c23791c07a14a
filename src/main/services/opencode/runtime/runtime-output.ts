/** The engine's last lines, so that a failure can show what led to it. Secrets in them are masked. */
import type { Readable } from 'node:stream';
import { redactSecrets } from '../../log/secrets.ts';

const RETAINED_LINES = 80;
const LINE_CHARS_MAX = 16 * 1024;
const OMITTED = '[output line omitted: too long]';

/** The line that a stream is in the midst of. */
interface Tail {
  /** Null when the line got too long. */
  text: string | null;
}

export class RuntimeOutput {
  readonly #secrets: readonly string[];
  readonly #lines: string[] = [];
  /** The one that grew last comes last. */
  readonly #tails = new Set<Tail>();

  /** These stay masked also when nobody else knows them as secrets any more. */
  constructor(secrets: readonly string[]) {
    this.#secrets = secrets;
  }

  push(line: string): void {
    if (line.trim() === '') return;
    this.#lines.push(line.length > LINE_CHARS_MAX ? OMITTED : redactSecrets(line, this.#secrets));
    if (this.#lines.length > RETAINED_LINES) this.#lines.shift();
  }

  /** Gives each whole line as it came, unmasked. Settles when the stream has ended. */
  async listen(stream: Readable, onLine: (line: string) => void): Promise<void> {
    const decoder = new TextDecoder();
    const tail: Tail = { text: '' };
    const take = (text: string) => {
      for (const [index, piece] of text.split('\n').entries()) {
        if (index > 0) this.#finish(tail, onLine);
        this.#grow(tail, piece);
      }
    };
    try {
      for await (const chunk of stream) take(decoder.decode(Buffer.from(chunk), { stream: true }));
    } catch {
      // A stream that breaks has said all that it will.
    }
    take(decoder.decode());
    this.#finish(tail, onLine);
    this.#tails.delete(tail);
  }

  snapshot(): readonly string[] {
    const unfinished = [...this.#tails].map(({ text }) =>
      text === null ? OMITTED : redactSecrets(withoutReturn(text), this.#secrets, true),
    );
    const telling = unfinished.filter(line => line.trim() !== '');
    return [...this.#lines, ...telling].slice(-RETAINED_LINES);
  }

  get text(): string {
    return this.snapshot().join('\n');
  }

  #grow(tail: Tail, piece: string): void {
    if (tail.text !== null) {
      tail.text = tail.text.length + piece.length > LINE_CHARS_MAX ? null : tail.text + piece;
    }
    this.#tails.delete(tail);
    this.#tails.add(tail);
  }

  #finish(tail: Tail, onLine: (line: string) => void): void {
    const { text } = tail;
    tail.text = '';
    if (text === null) {
      this.push(OMITTED);
      return;
    }
    const line = withoutReturn(text);
    this.push(line);
    onLine(line);
  }
}

function withoutReturn(line: string): string {
  return line.replace(/\r$/, '');
}
