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

/** What pictures must not show. */
export function screenMask({ windows }: ScreenState, judgement: Judgement): readonly ScreenRect[] {
  return windows
    .filter(window => !window.minimized && window.width > 0 && window.height > 0)
    .filter(window => isClosed(window, judgement))
    .map(({ x, y, width, height }) => ({ x, y, width, height }));
}

export function visibleTitle(window: ScreenWindow, judgement: Judgement): string {
  return isClosed(window, judgement) ? HIDDEN_TITLE : window.title;
}
