import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { isSentMessageId } from '../../src/application/chats/sending/sent-messages.ts';
import type { MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { followScroll, type ScrollFollower } from './follow-scroll.ts';

/** A chat opens at its end and stays there while it grows, unless the user is reading further up. */
export function useFollowFeed(
  scroller: RefObject<HTMLElement | null>,
  messages: readonly MessageRecord[] | undefined,
  busy: boolean,
): RefObject<ScrollFollower | null> {
  const follower = useRef<ScrollFollower>(null);
  const lastId = messages?.at(-1)?.id;

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const own = followScroll(element);
    follower.current = own;
    const sizes = new ResizeObserver(() => own.stick());
    for (const box of [element, ...element.children]) sizes.observe(box);
    return () => {
      sizes.disconnect();
      own.dispose();
    };
  }, [scroller]);

  // Whoever sends a message wants to see it, and what comes of it.
  useLayoutEffect(() => {
    if (follower.current && lastId && isSentMessageId(lastId)) follower.current.following = true;
  }, [lastId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other messages have another end
  useLayoutEffect(() => follower.current?.stick(), [messages]);

  // In a chat at rest, what is unfolded opens downwards: its line stays under the pointer.
  useEffect(() => {
    const element = scroller.current;
    if (!element || busy) return;
    const stay = ({ target }: Event) => {
      const unfolds = target instanceof Element && target.closest('[aria-expanded="false"]');
      if (unfolds && follower.current) follower.current.following = false;
    };
    element.addEventListener('click', stay);
    return () => element.removeEventListener('click', stay);
  }, [scroller, busy]);

  return follower;
}
