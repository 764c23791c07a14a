import { type RefObject, useLayoutEffect, useState } from 'react';
import {
  type Align,
  type Place,
  type Placement,
  type Point,
  placeAtPoint,
  placePopover,
  widthInside,
} from './placement.ts';

interface PositionOptions {
  readonly align?: Align;
  readonly placement?: Placement;
  /** Between the box and its anchor. */
  readonly gap?: number;
  /** Where the pointer opened the box; wins over the anchor. */
  readonly at?: Point | null;
  /** Makes the box at least as wide as its anchor. */
  readonly matchWidth?: boolean;
}

/** Hidden until it has been measured for the first time. */
export type PopoverStyle =
  | { readonly visibility: 'hidden' }
  | (Place & { readonly visibility: 'visible'; readonly minWidth?: number });

const HIDDEN: PopoverStyle = { visibility: 'hidden' };

/** Keeps a floating box in its place while its anchor, its content, the page or the window moves. */
export function usePopoverPosition(
  open: boolean,
  box: RefObject<HTMLElement | null>,
  anchor: RefObject<HTMLElement | null>,
  options: PositionOptions = {},
): PopoverStyle {
  const { align = 'start', placement = 'bottom', gap = 4, matchWidth = false } = options;
  const { x, y } = options.at ?? {};
  const [style, setStyle] = useState(HIDDEN);

  useLayoutEffect(() => {
    if (!open) return;
    const scrolledInside = new Set<Element>();

    const measure = () => {
      const element = box.current;
      const edges = edgesOf(anchor.current);
      const point = x !== undefined && y !== undefined && { x, y };
      if (!element || !(point || edges)) return;
      const view = { width: innerWidth, height: innerHeight };
      const minWidth = matchWidth && edges && Math.min(edges.width, widthInside(view));
      if (minWidth) element.style.minWidth = `${minWidth}px`;
      const { size, limit } = naturalSize(element, scrolledInside);
      const place = point
        ? placeAtPoint(point, size, view)
        : edges && placePopover(edges, size, view, align, placement, gap);
      if (!place) return;
      const next: PopoverStyle = {
        ...place,
        maxHeight: Math.min(place.maxHeight, limit),
        ...(minWidth && { minWidth }),
        visibility: 'visible',
      };
      setStyle(last => (isSameStyle(last, next) ? last : next));
    };

    const onScroll = ({ target }: Event) => {
      const isInside = target instanceof Element && box.current?.contains(target);
      if (isInside) scrolledInside.add(target);
      else measure();
    };

    measure();
    const sizes = new ResizeObserver(measure);
    for (const { current } of [box, anchor]) if (current) sizes.observe(current);
    window.addEventListener('resize', measure);
    document.addEventListener('scroll', onScroll, true);
    return () => {
      sizes.disconnect();
      window.removeEventListener('resize', measure);
      document.removeEventListener('scroll', onScroll, true);
      setStyle(HIDDEN);
    };
  }, [open, box, anchor, align, placement, gap, matchWidth, x, y]);

  return open ? style : HIDDEN;
}

/** An anchor that isn't drawn at the moment has none: the box waits where it is. */
function edgesOf(anchor: HTMLElement | null): DOMRect | undefined {
  return anchor?.getClientRects().length ? anchor.getBoundingClientRect() : undefined;
}

/**
 * The size without the height that the last placement allowed, and the height that the stylesheet allows.
 * What is scrolled inside the box would jump to its start meanwhile, so it is put back.
 */
function naturalSize(box: HTMLElement, scrolledInside: ReadonlySet<Element>) {
  const scrolled = [...scrolledInside].map(element => [element, element.scrollTop] as const);
  const { maxHeight } = box.style;
  box.style.maxHeight = '';
  const size = box.getBoundingClientRect();
  const limit = Number.parseFloat(getComputedStyle(box).maxHeight);
  box.style.maxHeight = maxHeight;
  for (const [element, top] of scrolled) element.scrollTop = top;
  return { size, limit: Number.isNaN(limit) ? Number.POSITIVE_INFINITY : limit };
}

function isSameStyle(a: PopoverStyle, b: PopoverStyle): boolean {
  if (a.visibility === 'hidden' || b.visibility === 'hidden') return a.visibility === b.visibility;
  return (
    a.left === b.left && a.top === b.top && a.maxHeight === b.maxHeight && a.minWidth === b.minWidth
  );
}
