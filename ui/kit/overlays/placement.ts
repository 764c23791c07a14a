/** Where a floating box stands in the window: beside its anchor or at the pointer, always inside the margins. */

const MARGIN = 8;

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export type AnchorEdges = Pick<DOMRectReadOnly, 'left' | 'right' | 'top' | 'bottom'>;

/** Which edges of box and anchor line up. */
export type Align = 'start' | 'end';

/** The side of the anchor that is tried first. */
export type Placement = 'top' | 'bottom';

export interface Place {
  readonly left: number;
  readonly top: number;
  readonly maxHeight: number;
}

/** The box changes sides where it doesn't fit, and gets lower where neither side is high enough. */
export function placePopover(
  anchor: AnchorEdges,
  box: Size,
  window: Size,
  align: Align,
  placement: Placement,
  gap: number,
): Place {
  const above = Math.max(0, anchor.top - gap - MARGIN);
  const below = Math.max(0, window.height - anchor.bottom - gap - MARGIN);
  const side = sideFor(box.height, { above, below }, placement);
  const maxHeight = Math.min(side === 'top' ? above : below, heightInside(window));
  const shownHeight = Math.min(box.height, maxHeight);
  const left = align === 'start' ? anchor.left : anchor.right - box.width;
  const top = side === 'top' ? anchor.top - gap - shownHeight : anchor.bottom + gap;
  return {
    left: clampToViewport(left, box.width, window.width),
    top: clampToViewport(top, shownHeight, window.height),
    maxHeight,
  };
}

/** To the right of the point and below it, as far as the window goes. */
export function placeAtPoint({ x, y }: Point, box: Size, window: Size): Place {
  const maxHeight = heightInside(window);
  return {
    left: clampToViewport(x, box.width, window.width),
    top: clampToViewport(y, Math.min(box.height, maxHeight), window.height),
    maxHeight,
  };
}

/** What is too large begins at the first margin. */
function clampToViewport(value: number, size: number, limit: number): number {
  return Math.max(MARGIN, Math.min(value, limit - size - MARGIN));
}

export function widthInside(window: Size): number {
  return Math.max(0, window.width - 2 * MARGIN);
}

function sideFor(
  height: number,
  { above, below }: { readonly above: number; readonly below: number },
  preferred: Placement,
): Placement {
  const fits = { top: height <= above, bottom: height <= below };
  const other = preferred === 'top' ? 'bottom' : 'top';
  if (fits[preferred]) return preferred;
  if (fits[other]) return other;
  return above > below ? 'top' : 'bottom';
}

function heightInside(window: Size): number {
  return Math.max(0, window.height - 2 * MARGIN);
}
