import { focusablesOf } from '../../kit/overlays/focusables.ts';

/**
 * Where the keyboard goes on when a button goes with its row: in the next row, else in what stands
 * before, else at the top of the page.
 */
export function nextStop(button: HTMLElement): HTMLElement | null {
  const dialog = button.closest('[role="dialog"]');
  const row = button.closest('.archive-row') ?? button;
  const page = button.closest('.settings-body');
  if (!dialog || !page) return null;
  const stops = focusablesOf(page);
  const first = stops.findIndex(stop => row.contains(stop));
  const next = stops.slice(first).find(stop => !row.contains(stop)) ?? stops[first - 1];
  return next ?? dialog.querySelector<HTMLElement>('[data-autofocus]');
}
