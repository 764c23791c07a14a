import { useMemo } from 'react';
import type { ChatRecord } from '../../src/domain/chat-records.ts';
import { isListed } from '../../src/domain/chat-rules.ts';
import { useStore } from '../app/app-context.tsx';

/** The chats that are neither archived nor deleted; the same list until one of them changes. */
export function useListedChats(): readonly ChatRecord[] {
  const chats = useStore(state => state.chats);
  return useMemo(() => chats.filter(isListed), [chats]);
}
