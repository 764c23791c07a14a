import { isRecord, recordOfJson } from '../../../shared/unknown-values.ts';

const LINE_FEED = 0x0a;
const LINE_BYTES_MAX = 4 * 1024 * 1024;
const LINE_BYTES_KEEP = 1024 * 1024;
/** Its details are objects of their own. */
const USAGE = /^"usage"\s*:\s*\{[^{}]*(?:\{[^{}]*\}[^{}]*)*\}/;

type Json = Readonly<Record<string, unknown>>;

export interface ScannedUsage {
  /** The router's name for the answer. */
  readonly id: string | null;
  readonly usage: Json;
}

/** Reads the usage out of a completion as it passes, in any protocol, streamed or whole. */
export class UsageScanner {
  /** The line whose end has not arrived. */
  #unfinished: Buffer[] = [];
  #unfinishedBytes = 0;
  /** Its beginning was let go. */
  #cut = false;
  #id: string | null = null;
  #found: ScannedUsage | null = null;

  push(chunk: Buffer): void {
    const end = chunk.lastIndexOf(LINE_FEED) + 1;
    if (end > 0) this.#readLines(chunk.subarray(0, end));
    if (end < chunk.length) this.#carry(chunk.subarray(end));
  }

  finish(): ScannedUsage | null {
    this.#readLines(Buffer.alloc(0));
    return this.#found;
  }

  #carry(piece: Buffer): void {
    this.#unfinished.push(piece);
    this.#unfinishedBytes += piece.length;
    if (this.#unfinishedBytes <= LINE_BYTES_MAX) return;
    // A picture within the answer can be of any size; usage stands at the end. The copy lets go of the rest.
    const kept = Buffer.from(Buffer.concat(this.#unfinished).subarray(-LINE_BYTES_KEEP));
    this.#unfinished = [kept];
    this.#unfinishedBytes = kept.length;
    this.#cut = true;
  }

  #readLines(last: Buffer): void {
    const lines = Buffer.concat([...this.#unfinished, last])
      .toString()
      .split('\n');
    const cut = this.#cut;
    this.#unfinished = [];
    this.#unfinishedBytes = 0;
    this.#cut = false;
    for (const [index, line] of lines.entries()) {
      this.#readEvent(cut && index === 0 ? endOfCutLine(line) : eventIn(line));
    }
  }

  #readEvent(event: Json | null): void {
    if (!event) return;
    const nested = [event.message, event.response].find(isRecord);
    const id = [event.id, nested?.id].find(value => typeof value === 'string');
    if (id !== undefined) this.#id = id;
    const usage = [event.usage, nested?.usage].find(isRecord);
    // One protocol tells what went in at the beginning, and what came out at the end.
    if (usage) this.#found = { id: this.#id, usage: { ...this.#found?.usage, ...usage } };
  }
}

function eventIn(line: string): Json | null {
  if (!line.includes('"usage"') && !line.includes('"id"')) return null;
  const text = line.trim();
  if (text.startsWith('data:')) return recordOfJson(text.slice('data:'.length));
  return text.startsWith('{') ? recordOfJson(text) : null;
}

/** Only the object itself is whole, whatever still follows it. */
function endOfCutLine(line: string): Json | null {
  const [usage] = USAGE.exec(line.slice(Math.max(0, line.lastIndexOf('"usage"')))) ?? [];
  return usage === undefined ? null : recordOfJson(`{${usage}}`);
}
