/** What a search in files answers, and what a replacement has done. */

export interface MatchedLine {
  /** The first is 1. */
  readonly line: number;
  /** Long lines are cut around their first match. */
  readonly text: string;
  /** Where the matches stand in the text: start and end, in UTF-16 units. */
  readonly ranges: readonly (readonly [start: number, end: number])[];
}

export interface TextSearchResult {
  readonly files: readonly {
    readonly path: string;
    readonly matches: readonly MatchedLine[];
  }[];
  /** There may be more: it took too long, found too much, or something could not be read. */
  readonly truncated: boolean;
}

export interface ReplaceResult {
  /** How many were changed. */
  readonly files: number;
  readonly replacements: number;
  /** The paths that stayed as they were because something went wrong. */
  readonly failed: readonly string[];
}
