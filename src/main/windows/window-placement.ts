/** Where a window opens: at its remembered place while enough of it lies on a screen. */
import type { Rectangle, Screens, ShellWindow, WindowState } from '../../shell/shell.ts';

export interface PlacedWindow {
  /** Where the window stands when it is neither maximised, minimised nor full screen. */
  readonly bounds: Rectangle;
  readonly maximized: boolean;
}

type Size = Pick<Rectangle, 'width' | 'height'>;

const DEFAULT_WINDOW_SIZE: Size = { width: 1664, height: 1040 };
export const MIN_WINDOW_SIZE: Size = { width: 900, height: 600 };
/** How much of the top strip, by which people drag a window, has to be within reach. */
const VISIBLE_MIN: Size = { width: 120, height: 40 };

export function placeWindow(saved: PlacedWindow | undefined, screens: Screens): PlacedWindow {
  const area = saved && areaShowing(saved.bounds, screens.workAreas);
  if (saved && area) {
    const size = fitSize(saved.bounds, area);
    const x = moveInside(saved.bounds.x, size.width, area.x, area.width);
    const y = moveInside(saved.bounds.y, size.height, area.y, area.height);
    return { bounds: { x, y, ...size }, maximized: saved.maximized };
  }
  const { primary } = screens;
  const size = fitSize(DEFAULT_WINDOW_SIZE, primary);
  const x = Math.round(primary.x + (primary.width - size.width) / 2);
  const y = Math.round(primary.y + (primary.height - size.height) / 2);
  return { bounds: { x, y, ...size }, maximized: saved?.maximized ?? false };
}

/** Never larger than its screen, and never smaller than the minimum unless the screen is. */
function fitSize(size: Size, area: Size): Size {
  return { width: fit('width'), height: fit('height') };

  function fit(side: keyof Size): number {
    return Math.max(Math.min(size[side], area[side]), Math.min(MIN_WINDOW_SIZE[side], area[side]));
  }
}

function areaShowing(bounds: Rectangle, workAreas: readonly Rectangle[]): Rectangle | undefined {
  const strip = { ...bounds, height: VISIBLE_MIN.height };
  const enoughWidth = Math.min(VISIBLE_MIN.width, bounds.width);
  const enoughHeight = Math.min(VISIBLE_MIN.height, bounds.height);
  let best: Rectangle | undefined;
  let widest = 0;
  for (const area of workAreas) {
    const width = overlap(strip.x, strip.width, area.x, area.width);
    const height = overlap(strip.y, strip.height, area.y, area.height);
    if (width < enoughWidth || height < enoughHeight || width <= widest) continue;
    best = area;
    widest = width;
  }
  return best;
}

function overlap(start: number, length: number, otherStart: number, otherLength: number): number {
  return Math.min(start + length, otherStart + otherLength) - Math.max(start, otherStart);
}

function moveInside(position: number, length: number, areaStart: number, areaLength: number) {
  return Math.max(areaStart, Math.min(position, areaStart + areaLength - length));
}

const SETTLING_ATTEMPTS = 4;

/**
 * Some window managers shift a window by its frame or by the display's scaling. Asks again,
 * corrected by what went wrong, and keeps the request that came closest.
 */
export async function settleBounds(
  window: Pick<ShellWindow, 'setBounds' | 'closed'> & {
    readonly state: Pick<WindowState, 'bounds'>;
  },
  target: Rectangle,
): Promise<void> {
  let request = target;
  let error = distance(window.state.bounds, target);
  let best = { request, error };
  for (let attempt = 0; attempt < SETTLING_ATTEMPTS && best.error > 0; attempt++) {
    request = corrected(request, window.state.bounds, target);
    await window.setBounds(request);
    if (window.closed) return;
    error = distance(window.state.bounds, target);
    if (error < best.error) best = { request, error };
  }
  if (error > best.error) await window.setBounds(best.request);
}

function distance(bounds: Rectangle, target: Rectangle): number {
  return (
    Math.abs(bounds.x - target.x) +
    Math.abs(bounds.y - target.y) +
    Math.abs(bounds.width - target.width) +
    Math.abs(bounds.height - target.height)
  );
}

function corrected(request: Rectangle, present: Rectangle, target: Rectangle): Rectangle {
  return {
    x: request.x - (present.x - target.x),
    y: request.y - (present.y - target.y),
    width: request.width - (present.width - target.width),
    height: request.height - (present.height - target.height),
  };
}
