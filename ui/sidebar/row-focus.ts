/** How the focus moves among the rows of a sidebar. */
import type { KeyboardEvent } from 'react';
import { isEditableTarget } from '../kit/editable-target.ts';

const MAIN_BUTTON = '.sidebar-row-main';

/** Answers whether the key was one for the rows. They don't wrap round. */
export function sidebarArrowKey(event: KeyboardEvent, container: Element): boolean {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const { target } = event;
  if (step === undefined || !(target instanceof Element) || isEditableTarget(target)) return false;
  const { rows, index } = placeOf(target, container);
  if (index < 0) return false;
  event.preventDefault();
  rows[index + step]?.focus();
  return true;
}

/** Where the focus can be when the element's row may go: there, else below it, else above. */
export function rowsAround(element: Element): readonly HTMLElement[] {
  const { rows, index } = placeOf(element, element.closest('nav') ?? element);
  return index < 0 ? [] : [...rows.slice(index), ...rows.slice(0, index).reverse()];
}

function placeOf(element: Element, container: Element) {
  const rows = [...container.querySelectorAll<HTMLElement>(MAIN_BUTTON)];
  const own = element.closest('.sidebar-row')?.querySelector<HTMLElement>(MAIN_BUTTON);
  return { rows, index: own ? rows.indexOf(own) : -1 };
}
