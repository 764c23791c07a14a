import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  type HistoryMessage,
  type HistoryPart,
  historyPart,
  historyRows,
  isReadPart,
} from './history-records.ts';

export interface HistoryRow {
  readonly info: HistoryMessage;
  readonly parts: readonly HistoryPart[];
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

function partOf(value: unknown, { id, sessionID }: HistoryMessage): HistoryPart {
  const part = historyPart.parse(value);
  if (part.sessionID === sessionID && part.messageID === id) return part;
  throw new VerdalError('remote-part-scope-mismatch');
}
