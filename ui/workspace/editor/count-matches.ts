/** How many places a search has found, and which of them is selected. */
import type { SearchQuery } from '@codemirror/search';
import type { EditorState, Text } from '@codemirror/state';

const MATCH_COUNT_MAX = 2000;

export interface MatchCount {
  readonly total: number;
  /** Counted from 1; 0 when no counted match is selected. */
  readonly current: number;
  /** There are more than were counted. */
  readonly capped: boolean;
}

interface Matches {
  readonly query: SearchQuery;
  readonly places: readonly { readonly from: number; readonly to: number }[];
  readonly capped: boolean;
}

/** A move of the cursor leaves the matches as they are: only the selected one is another. */
const lastMatches = new WeakMap<Text, Matches>();

export function countEditorMatches(state: EditorState, query: SearchQuery): MatchCount {
  if (!query.valid) return { total: 0, current: 0, capped: false };
  const { places, capped } = matchesIn(state, query);
  const { from, to } = state.selection.main;
  const current = places.findIndex(match => match.from === from && match.to === to) + 1;
  return { total: places.length, current, capped };
}

function matchesIn(state: EditorState, query: SearchQuery): Matches {
  const last = lastMatches.get(state.doc);
  if (last?.query.eq(query)) return last;
  const cursor = query.getCursor(state);
  const places = [];
  let match = cursor.next();
  while (!match.done && places.length < MATCH_COUNT_MAX) {
    places.push({ from: match.value.from, to: match.value.to });
    match = cursor.next();
  }
  const found = { query, places, capped: !match.done };
  lastMatches.set(state.doc, found);
  return found;
}
