import { DEFAULT_LOG_LINES, MAX_LOG_LINES } from './preview-server.ts';

/** Characters of a server's output that are remembered. */
const SERVER_LOG_CHARS = 262_144;
/** How far a cut may move to begin with a whole line. */
const LINE_START_WITHIN = 4096;

/** Remembers the end of a server's output. */
export class RingLog {
  readonly limit: number;
  #chunks: string[] = [];
  #size = 0;

  constructor(limit = SERVER_LOG_CHARS) {
    this.limit = limit;
  }

  /** Cuts only what has grown to twice the limit: joining at every piece would cost too much. */
  append(text: string): void {
    if (text === '') return;
    this.#chunks.push(text);
    this.#size += text.length;
    if (this.#size <= this.limit * 2) return;
    this.#chunks = [this.current];
    this.#size = this.current.length;
  }

  get current(): string {
    const all = this.#chunks.join('');
    if (all.length <= this.limit) return all;
    const end = all.slice(-this.limit);
    const lineEnd = end.indexOf('\n');
    return lineEnd >= 0 && lineEnd < LINE_START_WITHIN ? end.slice(lineEnd + 1) : end;
  }

  tail(lines = DEFAULT_LOG_LINES): string {
    const count = Math.min(Math.max(Math.trunc(lines), 1), MAX_LOG_LINES);
    const all = this.current.split('\n');
    if (all.at(-1) === '') all.pop();
    return all.slice(-count).join('\n');
  }
}
