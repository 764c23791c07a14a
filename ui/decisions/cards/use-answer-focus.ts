/** The focus that a card takes by itself, and the guard against answers that nobody meant. */
import {
  type KeyboardEvent,
  type RefObject,
  type SyntheticEvent,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { takesFocus } from '../../kit/overlays/focusables.ts';

/** What the user does within this time was meant for whatever had the focus before. */
export const ANSWER_GUARD_MS = 700;

/** The user is at work in these; what is typed in a frame can't be seen from outside. */
const IN_USE =
  'iframe, [role="dialog"], [role="menu"], [role="listbox"], .request-card:focus, .request-card :enabled:not([data-primary])';

export interface AnswerFocus {
  /** Answers are swallowed just now, and their buttons have to show it. */
  readonly guarded: boolean;
  /** Moves the focus to the element marked "data-primary", unless the user needs it elsewhere. */
  focus(): void;
  /** Cancels an event that follows the focus too closely, and says whether it did. */
  swallow(event: SyntheticEvent): boolean;
}

export function useAnswerFocus(container: RefObject<HTMLElement | null>): AnswerFocus {
  const focusedAt = useRef(Number.NEGATIVE_INFINITY);
  const [guarded, setGuarded] = useState(false);

  useLayoutEffect(() => {
    if (!guarded) return;
    const timer = setTimeout(() => setGuarded(false), ANSWER_GUARD_MS);
    return () => clearTimeout(timer);
  }, [guarded]);

  const focus = useCallback(() => {
    const { activeElement } = document;
    if (isEditableTarget(activeElement) || activeElement?.closest(IN_USE)) return;
    if (!takesFocus(container.current?.querySelector<HTMLElement>('[data-primary]'))) return;
    focusedAt.current = performance.now();
    setGuarded(true);
  }, [container]);

  const swallow = (event: SyntheticEvent) => {
    // When the key was pressed, not when it got here: on a busy machine that is much later.
    if (event.timeStamp - focusedAt.current > ANSWER_GUARD_MS) return false;
    cancel(event);
    return true;
  };

  return { guarded, focus, swallow };
}

/** A key that is still down from the request before would answer this one unread. */
export function ignoreHeldEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.repeat && !event.nativeEvent.isComposing) cancel(event);
}

export function cancel(event: SyntheticEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
