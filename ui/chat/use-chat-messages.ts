import { useMemo } from 'react';
import { chatById } from '../../src/application/chats/stored-chats.ts';
import type { MessageRecord } from '../../src/domain/chat-records.ts';
import { visibleMessages } from '../../src/domain/chat-rules.ts';
import { useStore } from '../app/app-context.tsx';

export interface ChatMessages {
  /** Absent until the feed was read, and for the draft of a new task. */
  readonly messages: readonly MessageRecord[] | undefined;
  /** An undo has taken messages back. */
  readonly undone: boolean;
}

/** The messages that a chat shows. Draws the component again at every piece of an answer. */
export function useChatMessages(chatId: string | null): ChatMessages {
  const all = useStore(state => (chatId === null ? undefined : state.messages[chatId]));
  const revertedFrom = useStore(state => chatById(state, chatId)?.revertedFrom);
  return useMemo(() => {
    const messages = all && visibleMessages(all, revertedFrom);
    return { messages, undone: messages !== all };
  }, [all, revertedFrom]);
}
