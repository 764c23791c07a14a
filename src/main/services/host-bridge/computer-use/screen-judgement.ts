/** What of the screen the agent may see and touch. */
import type { HostApp, ScreenRect, ScreenState, ScreenWindow } from '../backends/host-backend.ts';
import { contains } from '../backends/shared/arguments.ts';
import { type Judgement, verdictFor } from './access-policy.ts';

const HIDDEN_TITLE = '(скрыто)';

export function isClosed(app: HostApp, judgement: Judgement): boolean {
  return verdictFor(app, judgement).access === 'blocked';
}

function covers(window: ScreenWindow, x: number, y: number): boolean {
  return !window.minimized && contains(window, { x, y });
}

export function windowAt({ windows }: ScreenState, x: number, y: number): ScreenWindow | undefined {
  return windows.find(window => !window.aux && covers(window, x, y));
}

/** A menu of a closed application may lie over any window; without an order, so may all it has. */
export function closedAt(
  { windows, ordered }: ScreenState,
  x: number,
  y: number,
  judgement: Judgement,
): ScreenWindow | undefined {
  return windows.find(
    window => (window.aux || !ordered) && covers(window, x, y) && isClosed(window, judgement),
  );
}

/**
 * What pictures must not show. Of others all that they take up, for something may shine through the
 * windows before them; of our own only what can be seen, or a large one would hide the whole screen.
 * In the picture of a single window that one stands before all others.
 */
export function screenMask(
  { windows, ordered }: ScreenState,
  judgement: Judgement,
  pictured?: ScreenWindow,
): readonly ScreenRect[] {
  return windows.flatMap((window, index) => {
    const { minimized, x, y, width, height } = window;
    const area = { x, y, width, height };
    const { access, category } = verdictFor(window, judgement);
    if (access !== 'blocked' || minimized || width <= 0 || height <= 0) return [];
    if (category !== 'self' || !ordered) return [area];
    const before = windows.slice(0, index).filter(other => !other.minimized);
    return (pictured ? [...before, pictured] : before)
      .filter(other => !isClosed(other, judgement))
      .reduce<readonly ScreenRect[]>(
        (parts, other) => parts.flatMap(part => without(part, other)),
        [area],
      );
  });
}

/** The parts of a rectangle beside another one: above it, to its left and right, and below. */
function without(area: ScreenRect, hole: ScreenRect): readonly ScreenRect[] {
  const [right, bottom] = [area.x + area.width, area.y + area.height];
  const left = Math.max(area.x, Math.min(right, hole.x));
  const top = Math.max(area.y, Math.min(bottom, hole.y));
  const holeRight = Math.max(left, Math.min(right, hole.x + hole.width));
  const holeBottom = Math.max(top, Math.min(bottom, hole.y + hole.height));
  if (holeRight === left || holeBottom === top) return [area];
  const middle = holeBottom - top;
  return [
    { ...area, height: top - area.y },
    { x: area.x, y: top, width: left - area.x, height: middle },
    { x: holeRight, y: top, width: right - holeRight, height: middle },
    { ...area, y: holeBottom, height: bottom - holeBottom },
  ].filter(({ width, height }) => width > 0 && height > 0);
}

export function visibleTitle(window: ScreenWindow, judgement: Judgement): string {
  return isClosed(window, judgement) ? HIDDEN_TITLE : window.title;
}
