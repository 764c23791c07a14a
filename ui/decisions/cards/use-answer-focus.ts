/** The focus that a card takes by itself, and the guard against answers that nobody meant. */
import { type RefObject, useCallback } from 'react';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { takesFocus } from '../../kit/overlays/focusables.ts';
import { type AnswerGuard, useAnswerGuard } from './use-answer-guard.ts';

/** The user is at work in these; what is typed in a frame can't be seen from outside. */
const IN_USE =
  'iframe, [role="dialog"], [role="menu"], [role="listbox"], .request-card:focus, .request-card :enabled:not([data-primary])';

export interface AnswerFocus extends Omit<AnswerGuard, 'begin'> {
  /** Moves the focus to the element marked "data-primary", unless the user needs it elsewhere. */
  focus(): void;
}

export function useAnswerFocus(container: RefObject<HTMLElement | null>): AnswerFocus {
  const { guarded, begin, swallow } = useAnswerGuard();
  const focus = useCallback(() => {
    const { activeElement } = document;
    if (isEditableTarget(activeElement) || activeElement?.closest(IN_USE)) return;
    if (takesFocus(container.current?.querySelector<HTMLElement>('[data-primary]'))) begin();
  }, [container, begin]);
  return { guarded, focus, swallow };
}
