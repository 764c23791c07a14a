import { useEffect, useMemo, useState } from 'react';
import type { FoundMessage } from '../../src/application/search/search-corpus.ts';
import { useApp, useStore } from '../app/app-context.tsx';

/** The host is asked once the hand rests. */
const TYPING_PAUSE_MS = 250;
const NO_HITS: readonly FoundMessage[] = [];

/** What the messages of all chats, also on other computers, say about the query; what was found for an older one is no answer. */
export function useMessageSearch(query: string, enabled: boolean) {
  const { search, sources } = useApp();
  const own = useStore(state => state.messageHits);
  const others = useStore(state => state.sources);
  const found = useMemo(
    () => [
      ...own,
      ...Object.entries(others).flatMap(([deviceId, { hits }]) =>
        hits.map(hit => ({ ...hit, deviceId })),
      ),
    ],
    [own, others],
  );
  const wanted = enabled ? query.trim() : '';
  const [answered, setAnswered] = useState<string | null>('');

  useEffect(() => {
    if (wanted === '') {
      void search.searchMessages('');
      void sources.search('');
      return setAnswered('');
    }
    let current = true;
    setAnswered(null);
    const timer = setTimeout(async () => {
      await Promise.all([search.searchMessages(wanted), sources.search(wanted)]);
      if (current) setAnswered(wanted);
    }, TYPING_PAUSE_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [search, sources, wanted]);

  const isAnswered = wanted === answered;
  return { hits: isAnswered ? found : NO_HITS, searching: !isAnswered };
}
