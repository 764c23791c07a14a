/** The words that the user looks for in the calls. They stay while a found call is open. */
import { useEffect, useRef, useState } from 'react';
import { useApp, useStore } from '../../app/app-context.tsx';

const DELAY_MS = 180;

export function useCallSearch(paused: boolean) {
  const { calls, store } = useApp();
  const [query, setQuery] = useState(() => store.get().callSearch?.query ?? '');
  const list = useStore(({ transcription }) => transcription?.calls);
  const searchedList = useRef(list);

  useEffect(() => {
    if (paused) return undefined;
    const isListChanged = searchedList.current !== list;
    searchedList.current = list;
    const held = store.get().callSearch?.query;
    if (query.trim() === '') {
      if (held !== undefined) void calls.search('');
      return undefined;
    }
    if (query === held) {
      if (isListChanged) void calls.search(query);
      return undefined;
    }
    const timer = setTimeout(() => void calls.search(query), DELAY_MS);
    return () => clearTimeout(timer);
  }, [calls, store, query, paused, list]);

  useEffect(
    () => () => {
      if (store.get().ui.view !== 'transcription') void calls.search('');
    },
    [calls, store],
  );
  return { query, setQuery };
}
