/**
 * The newest turn of a session as the events of its server tell it. The engine's own history has the
 * text of a part only once the part is complete: until then these events are all there is.
 */
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { EnginePart, EngineTextPart } from '../../opencode/engine-records.ts';
import type { SessionHistory } from '../../opencode/feed/feed-turns.ts';
import {
  type HistoryMessage,
  historyMessage,
  historyPart,
  isReadPart,
} from '../../servers/session-history/history-records.ts';
import { type HistoryRow, sessionHistory } from '../../servers/session-history/session-history.ts';

interface LiveRow {
  info: HistoryMessage;
  readonly parts: Map<string, EnginePart>;
}

export class LiveSession {
  readonly #rows = new Map<string, LiveRow>();
  /** When each message and part was last heard of, counted in events. */
  readonly #heard = new Map<string, number>();
  /** The texts whose every word has been heard: only these can be continued. */
  readonly #growing = new Set<string>();
  /** By message. */
  readonly #failures = new Map<string, string>();
  #now = 0;
  /** When events were lost. */
  #lostAt = 0;
  /** The messages before belong to earlier turns. */
  #from = 0;
  #isWhole = false;

  /** To be taken before the session is read, and given back with what was read. */
  get now(): number {
    return this.#now;
  }

  /** Null while something of the turn may be missing. */
  get turn(): SessionHistory | null {
    return this.#isWhole ? sessionHistory(this.#listed()) : null;
  }

  /** The engine could not even begin with the newest message. Later words on it say less. */
  fail(reason: string): void {
    const request = [...this.#rows.values()].findLast(({ info }) => info.role === 'user');
    if (request) this.#failures.set(request.info.id, this.failureOf(request.info.id) ?? reason);
  }

  failureOf(messageId: string): string | undefined {
    return this.#failures.get(messageId);
  }

  /** Nobody told us what happened meanwhile. */
  lostEvents(): void {
    this.#now += 1;
    this.#lostAt = this.#now;
    this.#isWhole = false;
    this.#growing.clear();
  }

  /** Whether the turn looks different now. */
  takeMessage(value: unknown): boolean {
    const { data: info } = historyMessage.safeParse(value);
    if (!info || info.time.created < this.#from) return false;
    this.#note(info.id);
    const row = this.#rows.get(info.id);
    if (row) row.info = info;
    else this.#rows.set(info.id, { info, parts: new Map() });
    return true;
  }

  takePart(value: unknown): boolean {
    const { data: part } = isReadPart(value) ? historyPart.safeParse(value) : {};
    const row = part && this.#rows.get(part.messageID);
    if (!part || !row) return false;
    this.#note(part.id);
    row.parts.set(part.id, part);
    if (isText(part) && !hasEnded(part)) this.#growing.add(part.id);
    else this.#growing.delete(part.id);
    return true;
  }

  takeWords(messageId: string, partId: string, words: string): boolean {
    const parts = this.#rows.get(messageId)?.parts;
    const part = parts?.get(partId);
    // Words were missed, and the whole text comes with the end of the part.
    if (!parts || !part || !isText(part) || !this.#growing.has(partId)) return false;
    this.#note(partId);
    parts.set(partId, { ...part, text: part.text + words });
    return true;
  }

  removeMessage(id: string): void {
    this.#rows.delete(id);
  }

  removePart(messageId: string, id: string): void {
    this.#rows.get(messageId)?.parts.delete(id);
  }

  /**
   * Joins what was read of the session with what was heard, and goes on from there. `shown` has the
   * texts that an earlier run of the application has heard.
   */
  join(
    rows: readonly HistoryRow[],
    readAt: number,
    shown: ReadonlyMap<string, string>,
  ): readonly HistoryRow[] {
    const isNew = (id: string) => (this.#heard.get(id) ?? 0) > readAt;
    const joined = rows.map(row => this.#joinRow(row, isNew, shown));
    const known = new Set(rows.map(({ info }) => info.id));
    const later = this.#listed().filter(({ info }) => !known.has(info.id) && isNew(info.id));
    const all = [...joined, ...later];
    this.#goOn(all, readAt);
    return all;
  }

  #joinRow(
    { info, parts }: HistoryRow,
    isNew: (id: string) => boolean,
    shown: ReadonlyMap<string, string>,
  ): HistoryRow {
    if (info.role === 'user' || info.time.completed !== undefined) return { info, parts };
    const row = this.#rows.get(info.id);
    const known = new Set(parts.map(({ id }) => id));
    const later = [...(row?.parts.values() ?? [])].filter(({ id }) => !known.has(id) && isNew(id));
    return {
      info: row && isNew(info.id) ? row.info : info,
      parts: [
        ...parts.map(part => {
          const heard = row?.parts.get(part.id);
          return newest(part, heard ?? shownPart(part, shown), isNew(part.id));
        }),
        ...later,
      ],
    };
  }

  #goOn(rows: readonly HistoryRow[], readAt: number): void {
    const start = rows.findLastIndex(({ info }) => info.role === 'user');
    const turn = rows.slice(Math.max(0, start));
    this.#rows.clear();
    for (const { info, parts } of turn) {
      this.#rows.set(info.id, { info, parts: new Map(parts.map(part => [part.id, part])) });
    }
    for (const [id, at] of this.#heard) if (at <= readAt) this.#heard.delete(id);
    for (const id of this.#failures.keys()) if (!this.#rows.has(id)) this.#failures.delete(id);
    this.#from = turn[0]?.info.time.created ?? 0;
    this.#isWhole = this.#lostAt <= readAt;
  }

  #note(id: string): void {
    this.#now += 1;
    this.#heard.set(id, this.#now);
  }

  #listed(): readonly HistoryRow[] {
    return [...this.#rows.values()].map(({ info, parts }) => ({
      info,
      parts: [...parts.values()],
    }));
  }
}

function newest(read: EnginePart, heard: EnginePart | undefined, isNew: boolean): EnginePart {
  if (!heard || hasEnded(read)) return read;
  const isLonger = isText(read) && isText(heard) && heard.text.startsWith(read.text);
  return isNew || isLonger ? heard : read;
}

function shownPart(part: EnginePart, shown: ReadonlyMap<string, string>): EnginePart | undefined {
  const text = shown.get(part.id);
  return text !== undefined && isText(part) ? { ...part, text } : undefined;
}

function isText(part: EnginePart): part is EngineTextPart {
  return part.type === 'text' || part.type === 'reasoning';
}

function hasEnded(part: EnginePart): boolean {
  if (part.type === 'tool')
    return part.state.status === 'completed' || part.state.status === 'error';
  return isText(part) && isRecord(part.time) && typeof part.time.end === 'number';
}
