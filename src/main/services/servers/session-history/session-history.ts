import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { EnginePart } from '../../opencode/engine-records.ts';
import type { SessionHistory } from '../../opencode/feed/feed-turns.ts';
import { type HistoryMessage, historyPart, historyRows, isReadPart } from './history-records.ts';

export interface HistoryRow {
  readonly info: HistoryMessage;
  readonly parts: readonly EnginePart[];
}

/** Checks what an engine lists as the messages of the session, and leaves out what isn't the session's. */
export function parseHistory(history: unknown, sessionId: string): readonly HistoryRow[] {
  return historyRows
    .parse(history)
    .filter(({ info }) => info.sessionID === sessionId)
    .map(({ info, parts }) => ({
      info,
      parts: parts.filter(isReadPart).map(value => partOf(value, info)),
    }));
}

function partOf(value: unknown, { id, sessionID }: HistoryMessage): EnginePart {
  const part = historyPart.parse(value);
  if (part.sessionID === sessionID && part.messageID === id) return part;
  throw new VerdalError('remote-part-scope-mismatch');
}

/** The rows as feeds are made of them. */
export function sessionHistory(rows: readonly HistoryRow[]): SessionHistory {
  return {
    order: rows.map(({ info }) => info.id),
    messages: new Map(rows.map(({ info }) => [info.id, info])),
    parts: new Map(rows.map(({ info, parts }) => [info.id, parts])),
  };
}
