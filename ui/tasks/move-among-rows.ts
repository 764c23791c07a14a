import type { KeyboardEvent } from 'react';
import { BY_USER, focusedIndex, takesFocus } from '../kit/overlays/focusables.ts';

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** The arrow keys lead round the rows that the selector finds in the element that listens. */
export function moveAmongRows(event: KeyboardEvent<HTMLElement>, selector: string): void {
  const step = STEPS[event.key];
  const isShortcut = event.altKey || event.ctrlKey || event.metaKey;
  if (step === undefined || isShortcut || event.defaultPrevented || event.nativeEvent.isComposing)
    return;
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>(selector)];
  const focused = focusedIndex(rows);
  // A button beside a row, such as its star, counts as that row.
  const from =
    focused >= 0 ? focused : rows.findIndex(row => row.nextElementSibling?.matches(':focus'));
  event.preventDefault();
  takesFocus(rows.at(from < 0 ? Math.min(step, 0) : (from + step) % rows.length), BY_USER);
}
