/** Guards a request against answers that were meant for what stood in its place before. */
import { type KeyboardEvent, useCallback, useLayoutEffect, useRef, useState } from 'react';

/** For so long the user hasn't seen yet that something else would be answered. */
export const ANSWER_GUARD_MS = 700;

type PressEvent = Pick<Event, 'timeStamp' | 'preventDefault' | 'stopPropagation'>;

export interface AnswerGuard {
  /** Answers are swallowed just now, and their controls have to show it. */
  readonly guarded: boolean;
  begin(): void;
  /** Cancels an event that follows the beginning too closely, and says whether it did. */
  swallow(event: PressEvent): boolean;
}

export function useAnswerGuard(): AnswerGuard {
  const latest = useRef(Number.NEGATIVE_INFINITY);
  const [begunAt, setBegunAt] = useState<number | null>(null);

  useLayoutEffect(() => {
    if (begunAt === null) return;
    const timer = setTimeout(() => setBegunAt(null), ANSWER_GUARD_MS);
    return () => clearTimeout(timer);
  }, [begunAt]);

  const begin = useCallback(() => {
    latest.current = performance.now();
    setBegunAt(latest.current);
  }, []);

  const swallow = (event: PressEvent) => {
    // When the key was pressed, not when it got here: on a busy machine that is much later.
    if (event.timeStamp - latest.current > ANSWER_GUARD_MS) return false;
    cancel(event);
    return true;
  };

  return { guarded: begunAt !== null, begin, swallow };
}

/** A key that is still down from the request before would answer this one unread. */
export function ignoreHeldEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.repeat && !event.nativeEvent.isComposing) cancel(event);
}

export function cancel(event: PressEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
