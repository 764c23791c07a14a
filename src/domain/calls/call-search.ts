/** What a search over the recorded calls finds. */

/** What of a query is read, in UTF-16 units. */
export const CALL_QUERY_CHARS = 200;

export type CallSearchField = 'title' | 'summary' | 'chapter' | 'segment';

export interface CallSearchMatch {
  readonly field: CallSearchField;
  /** The phrase that it is, or to which it points. */
  readonly segmentId: string | null;
  /** Seconds from the start of the call. */
  readonly start: number | null;
  /** Only phrases have one. */
  readonly speaker: string | null;
  readonly speakerName?: string;
  readonly snippet: string;
  /** From and to, in UTF-16 units of the snippet: the words that match, as far as they do. */
  readonly ranges: readonly (readonly [number, number])[];
}

export interface CallSearchEntry {
  readonly callId: string;
  readonly title: string | null;
  readonly appName: string | null;
  readonly startedAt: number;
  readonly durationSec: number;
  readonly archived: boolean;
  /** The best of them. */
  readonly hits: readonly CallSearchMatch[];
  /** How many there are in the call. */
  readonly total: number;
}
