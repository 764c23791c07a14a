import { useCallback, useMemo, useSyncExternalStore } from 'react';
import type { AppState } from '../../src/application/app/app-state.ts';
import { chatById } from '../../src/application/chats/stored-chats.ts';
import type { MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { visibleMessages } from '../../src/domain/chats/chat-rules.ts';
import { useApp, useStore } from '../app/app-context.tsx';

/** Words come faster than anybody reads them, and than the screen is painted. */
const REDRAW_GAP_MS = 32;

export interface ChatMessages {
  /** Absent until the feed was read, and for the draft of a new task. */
  readonly messages: readonly MessageRecord[] | undefined;
  /** An undo has taken messages back. */
  readonly undone: boolean;
}

/** The messages that a chat shows. Draws the component again and again while an answer grows. */
export function useChatMessages(chatId: string | null): ChatMessages {
  const all = useFeed(chatId);
  const revertedFrom = useStore(state => chatById(state, chatId)?.revertedFrom);
  return useMemo(() => {
    const messages = all && visibleMessages(all, revertedFrom);
    return { messages, undone: messages !== all };
  }, [all, revertedFrom]);
}

/** A change is drawn at once; those that follow closely on it are drawn together. */
function useFeed(chatId: string | null): readonly MessageRecord[] | undefined {
  const { store } = useApp();
  const feedIn = useCallback(
    (state: AppState) => (chatId === null ? undefined : state.messages[chatId]),
    [chatId],
  );
  const subscribe = useCallback(
    (redraw: () => void) => {
      let gap: ReturnType<typeof setTimeout> | undefined;
      let missed = false;
      const changed = () => {
        missed = gap !== undefined;
        if (missed) return;
        gap = setTimeout(() => {
          gap = undefined;
          if (missed) changed();
        }, REDRAW_GAP_MS);
        redraw();
      };
      const unsubscribe = store.select(feedIn, changed);
      return () => {
        unsubscribe();
        clearTimeout(gap);
      };
    },
    [store, feedIn],
  );
  return useSyncExternalStore(subscribe, () => feedIn(store.get()));
}
