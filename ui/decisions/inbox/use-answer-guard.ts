import { useLayoutEffect, useRef, useState } from 'react';
import { ANSWER_GUARD_MS } from '../cards/use-answer-focus.ts';

interface PressEvent extends Pick<Event, 'timeStamp' | 'preventDefault' | 'stopPropagation'> {}

export interface AnswerGuard {
  /** Answers are swallowed just now, and their controls have to show it. */
  readonly guarded: boolean;
  /** Cancels what was meant for the decision before, and says whether it did. */
  swallow(event: PressEvent): boolean;
}

/** For a moment after another decision took the place of the one that was answered. */
export function useAnswerGuard(shown: string | null): AnswerGuard {
  const shownAt = useRef(Number.NEGATIVE_INFINITY);
  const [guarded, setGuarded] = useState(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each decision is guarded anew
  useLayoutEffect(() => {
    shownAt.current = performance.now();
    setGuarded(true);
    const timer = setTimeout(() => setGuarded(false), ANSWER_GUARD_MS);
    return () => clearTimeout(timer);
  }, [shown]);

  const swallow = (event: PressEvent) => {
    if (event.timeStamp - shownAt.current > ANSWER_GUARD_MS) return false;
    event.preventDefault();
    event.stopPropagation();
    return true;
  };

  return { guarded, swallow };
}
