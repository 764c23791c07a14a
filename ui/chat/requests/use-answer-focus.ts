/** The focus that a card takes by itself, and the guard against answers that nobody meant. */
import { type RefObject, type SyntheticEvent, useMemo } from 'react';
import { isEditableTarget } from '../../kit/editable-target.ts';

/** What the user does within this time was meant for whatever had the focus before. */
export const ANSWER_GUARD_MS = 700;

/** The user is at work in these; what is typed in a frame can't be seen from outside. */
const IN_USE = 'iframe, [role="dialog"], [role="menu"], [role="listbox"]';

export interface AnswerFocus {
  /** Moves the focus to the element marked "data-primary", unless the user needs it elsewhere. */
  focus(): void;
  /** Cancels an event that follows the focus too closely, and says whether it did. */
  swallow(event: SyntheticEvent): boolean;
}

export function useAnswerFocus(container: RefObject<HTMLElement | null>): AnswerFocus {
  return useMemo(() => {
    let focusedAt = Number.NEGATIVE_INFINITY;
    return {
      focus() {
        const { activeElement } = document;
        if (isEditableTarget(activeElement) || activeElement?.closest(IN_USE)) return;
        const primary = container.current?.querySelector<HTMLElement>('[data-primary]');
        if (!primary) return;
        focusedAt = performance.now();
        primary.focus({ preventScroll: true });
      },
      swallow(event) {
        // When the key was pressed, not when it got here: on a busy machine that is much later.
        if (event.timeStamp - focusedAt > ANSWER_GUARD_MS) return false;
        cancel(event);
        return true;
      },
    };
  }, [container]);
}

export function cancel(event: SyntheticEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
