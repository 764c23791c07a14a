/**
 * The open overlays of the page, in the order of their opening. The last one has the keyboard: Tab stays
 * inside it, Escape closes it, and when it goes the focus returns to where it was.
 */
import { BY_USER, focusablesOf, focusedIndex, takesFocus } from './focusables.ts';
import { coverPageBehind } from './page-behind.ts';

interface OverlayEntry {
  readonly root: HTMLElement;
  readonly close: () => void;
  /** Where the focus was, then the places around it, for when that element has gone. */
  readonly wayBack: readonly HTMLElement[];
}

type OverlayStack = OverlayEntry[];

const stack: OverlayStack = [];

/** Shortcuts of the screens stand aside meanwhile. */
export function isOverlayOpen(): boolean {
  return stack.length > 0;
}

/** Answers how to take the overlay off the stack again. */
export function pushOverlay(root: HTMLElement, close: () => void): () => void {
  const entry = { root, close, wayBack: wayBackTo(document.activeElement) };
  const onKey = (event: KeyboardEvent) => onOverlayKey(event, root);
  stack.push(entry);
  coverPageBehind(stack);
  root.addEventListener('keydown', onKey);
  document.addEventListener('keydown', onUnclaimedKey);
  return () => {
    root.removeEventListener('keydown', onKey);
    removeOverlay(entry);
  };
}

/** Puts the focus on what the overlay marks for it, else on its first control, else on itself. */
export function focusOverlay(root: HTMLElement): void {
  const marked = root.querySelector<HTMLElement>('[data-autofocus]');
  if (!takesFocus(marked) && !takesFocus(focusablesOf(root)[0])) takesFocus(root);
}

/** Moves on from an element as Tab would; false when no overlay holds it. */
export function moveFocusInOverlay(element: HTMLElement, backwards: boolean): boolean {
  const entry = stack.findLast(({ root }) => root.contains(element));
  const stops = entry ? focusablesOf(entry.root) : [];
  const index = stops.indexOf(element);
  if (index < 0) return false;
  return takesFocus(stops.at((index + (backwards ? -1 : 1)) % stops.length), BY_USER);
}

/** Whether a floating box that belongs to the overlay below it holds the target. */
export function isOverlayChild(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[data-overlay-child]') !== null;
}

/** Whether a press there is for an overlay above: one that holds it, or a dialog that covers all else. */
export function isForOverlayAbove(root: Element | null, target: Node): boolean {
  const above = stack.slice(stack.findIndex(entry => entry.root === root) + 1);
  return above.some(entry => entry.root.ariaModal === 'true' || entry.root.contains(target));
}

function removeOverlay(entry: OverlayEntry): void {
  const wasOnTop = stack.at(-1) === entry;
  stack.splice(stack.indexOf(entry), 1);
  if (stack.length === 0) document.removeEventListener('keydown', onUnclaimedKey);
  coverPageBehind(stack);
  if (wasOnTop) {
    entry.wayBack.some(place => takesFocus(place) || takesFocus(focusablesOf(place)[0]));
  }
}

/** Leads through the overlays below, as they may close before the one that opens now. */
function wayBackTo(element: Element | null): readonly HTMLElement[] {
  if (!(element instanceof HTMLElement) || element === document.body) return [];
  const below = stack.findLast(({ root }) => root.contains(element));
  const end = below?.root ?? element.closest('main');
  const places = [element];
  for (let place = element; end && place !== end && place.parentElement; ) {
    place = place.parentElement;
    places.push(place);
  }
  return [...places, ...(below?.wayBack ?? [])];
}

function onOverlayKey(event: KeyboardEvent, root: HTMLElement): void {
  if (isTaken(event)) return;
  if (event.key === 'Escape') closeTop(event);
  if (event.key !== 'Tab') return;
  const stops = focusablesOf(root);
  const index = focusedIndex(stops);
  const isLeaving = index < 0 || index === (event.shiftKey ? 0 : stops.length - 1);
  if (!isLeaving) return;
  event.preventDefault();
  takesFocus(stops.at(event.shiftKey ? -1 : 0), BY_USER);
}

/** Keys that no element has: the focused one may have disappeared. */
function onUnclaimedKey(event: KeyboardEvent): void {
  const { target } = event;
  const isUnclaimed = target === document.body || target === document.documentElement;
  const top = stack.at(-1);
  if (!top || !isUnclaimed || isTaken(event)) return;
  if (event.key === 'Escape') closeTop(event);
  if (event.key !== 'Tab') return;
  event.preventDefault();
  if (!takesFocus(focusablesOf(top.root)[0])) takesFocus(top.root);
}

/** While a word is composed, Escape and Tab belong to the input method. */
function isTaken(event: KeyboardEvent): boolean {
  return event.defaultPrevented || event.isComposing;
}

function closeTop(event: KeyboardEvent): void {
  event.stopPropagation();
  stack.at(-1)?.close();
}
