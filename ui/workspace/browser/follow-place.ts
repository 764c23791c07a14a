/**
 * Keeps a page that the main process draws over an element of this one. It would lie over everything:
 * so it goes away while something of ours, such as a menu, covers its place.
 */
import type { TabBounds } from '../../../src/shared/web-tabs.ts';

const OVERLAYS =
  '[aria-modal="true"], [role="dialog"], [role="menu"], [role="listbox"], .popover, .toast';
const WATCHED_ATTRIBUTES = ['aria-hidden', 'aria-modal', 'class', 'hidden', 'role', 'style'];
/** A place with less room than this shows nothing. */
const MIN_SIZE = 20;

export interface Place {
  /** Null while nothing is to be shown there. */
  readonly bounds: TabBounds | null;
  /** There is room, but something lies over it. */
  readonly covered: boolean;
}

/** Tells the place now and whenever it changes. Gives the function that ends it. */
export function followPlace(element: HTMLElement, tell: (place: Place) => void): () => void {
  let overlays: readonly Element[] = [];
  let isStale = true;
  let frame: number | undefined;
  let told: string | undefined;

  const measure = () => {
    frame = undefined;
    if (isStale) findOverlays();
    const place = placeOf(element, overlays);
    const text = JSON.stringify(place);
    if (text === told) return;
    told = text;
    tell(place);
  };
  const moved = () => {
    frame ??= requestAnimationFrame(measure);
  };
  const sizes = new ResizeObserver(moved);
  const findOverlays = () => {
    isStale = false;
    overlays = [...document.querySelectorAll(OVERLAYS)];
    sizes.disconnect();
    for (const watched of [element, ...overlays]) sizes.observe(watched, { box: 'border-box' });
  };
  const changes = new MutationObserver(records => {
    if (!records.some(record => touchesOverlays(record, overlays))) return;
    isStale = true;
    moved();
  });
  changes.observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    attributeFilter: WATCHED_ATTRIBUTES,
  });
  const listeners = new AbortController();
  const { signal } = listeners;
  addEventListener('resize', moved, { signal });
  document.addEventListener('scroll', moved, { signal, capture: true, passive: true });
  document.addEventListener('transitionend', moved, { signal });
  moved();

  return () => {
    listeners.abort();
    changes.disconnect();
    sizes.disconnect();
    if (frame !== undefined) cancelAnimationFrame(frame);
  };
}

function placeOf(element: HTMLElement, overlays: readonly Element[]): Place {
  const place = element.getBoundingClientRect();
  const { x, y, width, height } = place;
  if (width < MIN_SIZE || height < MIN_SIZE) return { bounds: null, covered: false };
  const covered = overlays.some(
    overlay => !element.contains(overlay) && overlap(place, overlay.getBoundingClientRect()),
  );
  return { bounds: covered ? null : { x, y, width, height }, covered };
}

function overlap(one: DOMRect, other: DOMRect): boolean {
  return (
    one.left < other.right &&
    other.left < one.right &&
    one.top < other.bottom &&
    other.top < one.bottom
  );
}

function touchesOverlays(record: MutationRecord, known: readonly Element[]): boolean {
  const { type, target, addedNodes, removedNodes } = record;
  const element = target instanceof Element ? target : target.parentElement;
  if (element?.closest(OVERLAYS)) return true;
  // An ancestor may have been hidden or shown.
  if (type === 'attributes') return known.some(overlay => target.contains(overlay));
  return [...addedNodes, ...removedNodes].some(
    node =>
      node instanceof Element && (node.matches(OVERLAYS) || node.querySelector(OVERLAYS) !== null),
  );
}
