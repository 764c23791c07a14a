import { type RefObject, useCallback, useLayoutEffect, useState } from 'react';
import type { MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { isLongFeed } from './feed/message-feed.tsx';
import type { ScrollFollower } from './follow-scroll.ts';
import { scrollToMessage } from './scroll-to-message.ts';

/** A new object each time: the user may go to the same message again. */
interface Goal {
  readonly messageId: string;
}

export interface GoToMessage {
  /** The feed has to draw it, however far from the screen it is. */
  readonly wanted: string | null;
  readonly goTo: (messageId: string) => void;
}

/** Leads to a message of the feed: from the chat's tools, and from what was found in a search. */
export function useGoToMessage(
  chatId: string,
  messages: readonly MessageRecord[] | undefined,
  follower: RefObject<ScrollFollower | null>,
): GoToMessage {
  const app = useApp();
  const jump = useStore(({ ui }) => (ui.searchJump?.chatId === chatId ? ui.searchJump : null));
  const [goal, setGoal] = useState<Goal | null>(null);
  const long = isLongFeed(messages?.length ?? 0);

  // Of a long chat the end comes first: the message may not be there yet.
  useLayoutEffect(() => {
    if (!jump || !messages?.some(({ id }) => id === jump.messageId)) return;
    setGoal({ messageId: jump.messageId });
    app.patchUi({ searchJump: null });
  }, [app, jump, messages]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a feed that grows is no reason to go there again
  useLayoutEffect(() => {
    if (!goal) return;
    if (follower.current) follower.current.following = false;
    // On the way the rows of a long feed would be drawn, and move what is looked for.
    scrollToMessage(goal.messageId, long ? 'instant' : 'smooth');
  }, [goal, follower]);

  const goTo = useCallback((messageId: string) => setGoal({ messageId }), []);
  return { wanted: goal?.messageId ?? null, goTo };
}
