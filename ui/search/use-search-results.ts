import { useMemo } from 'react';
import {
  rankSearchResults,
  type SearchFilter,
  type SearchResult,
} from '../../src/application/search/rank-results.ts';
import { runTimeSliced } from '../../src/application/search/run-time-sliced.ts';
import type { FoundMessage, SearchEntry } from '../../src/application/search/search-corpus.ts';
import { useResource } from '../app/use-resource.ts';

/** So many are put in order within one frame. */
const RANKED_AT_ONCE = 1000;
const NOTHING: readonly SearchResult[] = [];

/**
 * The results in their order. Of a large profile they follow the typing at a short distance: until
 * then the former ones stay, and `resultsNow` doesn't wait.
 */
export function useSearchResults(
  entries: readonly SearchEntry[],
  messageHits: readonly FoundMessage[],
  { query, scope, place }: SearchFilter,
) {
  const ranking = useMemo(
    () => () => rankSearchResults({ entries, messageHits }, { query, scope, place }),
    [entries, messageHits, query, scope, place],
  );
  const isSmall = entries.length + messageHits.length <= RANKED_AT_ONCE;
  const small = useMemo(() => (isSmall ? finished(ranking()) : null), [isSmall, ranking]);
  const large = useResource(
    isSmall ? null : signal => runTimeSliced(ranking(), signal),
    [ranking],
    { keep: true },
  );
  return {
    results: small ?? large.value ?? NOTHING,
    busy: large.loading,
    resultsNow: () => finished(ranking()),
  };
}

function finished<Value>(work: Generator<unknown, Value>): Value {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
}
