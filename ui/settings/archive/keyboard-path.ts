import { BY_USER, focusablesOf, takesFocus } from '../../kit/overlays/focusables.ts';

/**
 * Where the keyboard can go on when a button goes with its row: in the next row, else in what stands
 * before, else at the top of the page.
 */
export function stopsAfter(button: HTMLElement): readonly HTMLElement[] {
  const row = button.closest('.archive-row') ?? button;
  const page = button.closest('.settings-body');
  const top = button.closest('[role="dialog"]')?.querySelector<HTMLElement>('[data-autofocus]');
  const stops = page ? focusablesOf(page) : [];
  const first = stops.findIndex(stop => row.contains(stop));
  const next = stops.slice(first).find(stop => !row.contains(stop));
  return [next, stops[first - 1], top].filter(stop => stop !== undefined && stop !== null);
}

/** Some may have gone, or can't be pressed any more. */
export function goOnAt(stops: readonly HTMLElement[]): void {
  stops.some(stop => takesFocus(stop, BY_USER));
}
