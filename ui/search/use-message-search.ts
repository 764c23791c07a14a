import { useEffect, useState } from 'react';
import type { MessageSearchHit } from '../../src/domain/search/message-search.ts';
import { useApp, useStore } from '../app/app-context.tsx';

/** The host is asked once the hand rests. */
const TYPING_PAUSE_MS = 250;
const NO_HITS: readonly MessageSearchHit[] = [];

/** What the messages of all chats say about the query; what was found for an older one is no answer. */
export function useMessageSearch(query: string, enabled: boolean) {
  const { search } = useApp();
  const found = useStore(state => state.messageHits);
  const wanted = enabled ? query.trim() : '';
  const [answered, setAnswered] = useState<string | null>('');

  useEffect(() => {
    if (wanted === '') {
      void search.searchMessages('');
      return setAnswered('');
    }
    let current = true;
    setAnswered(null);
    const timer = setTimeout(async () => {
      await search.searchMessages(wanted);
      if (current) setAnswered(wanted);
    }, TYPING_PAUSE_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [search, wanted]);

  const isAnswered = wanted === answered;
  return { hits: isAnswered ? found : NO_HITS, searching: !isAnswered };
}
