import type { FrameControls } from './pointer-drag.ts';
import { followPointer } from './pointer-drag.ts';

/** Takes the window's edges on its side along: -1 is left or top, 1 is right or bottom. */
interface Handle {
  readonly x: -1 | 0 | 1;
  readonly y: -1 | 0 | 1;
  readonly cursor: string;
}

const EDGE = 5;
const CORNER = 10;

/** Corners come last, and so lie above the edges. */
const HANDLES: readonly Handle[] = [
  { x: 0, y: -1, cursor: 'ns-resize' },
  { x: 0, y: 1, cursor: 'ns-resize' },
  { x: -1, y: 0, cursor: 'ew-resize' },
  { x: 1, y: 0, cursor: 'ew-resize' },
  { x: -1, y: -1, cursor: 'nwse-resize' },
  { x: 1, y: 1, cursor: 'nwse-resize' },
  { x: 1, y: -1, cursor: 'nesw-resize' },
  { x: -1, y: 1, cursor: 'nesw-resize' },
];

/** Along the window's edges, above the page and out of reach of its styles. */
export function addResizeHandles(controls: FrameControls): void {
  const host = document.createElement('div');
  host.attachShadow({ mode: 'closed' }).append(...HANDLES.map(handle => show(handle, controls)));
  const follow = (maximized: boolean) => {
    // A maximised window has no edges to take, and its page reaches to those of the screen.
    host.hidden = maximized;
  };
  controls.maximized.subscribe(follow);
  controls.place().then(({ maximized }) => follow(maximized), reportError);
  const begin = () => document.documentElement.append(host);
  if (document.readyState === 'loading')
    addEventListener('DOMContentLoaded', begin, { once: true });
  else begin();
}

function show(handle: Handle, controls: FrameControls): HTMLElement {
  const element = document.createElement('div');
  const size = handle.x && handle.y ? CORNER : EDGE;
  const side = (near: string, far: string, direction: -1 | 0 | 1) => ({
    [near]: direction === 1 ? 'auto' : '0',
    [far]: direction === -1 ? 'auto' : '0',
  });
  Object.assign(element.style, {
    position: 'fixed',
    zIndex: '2147483647',
    cursor: handle.cursor,
    width: handle.x ? `${size}px` : 'auto',
    height: handle.y ? `${size}px` : 'auto',
    ...side('left', 'right', handle.x),
    ...side('top', 'bottom', handle.y),
  });
  element.addEventListener('pointerdown', press => {
    if (press.button === 0) resizeWindow(press, handle, controls);
  });
  return element;
}

function resizeWindow(press: PointerEvent, handle: Handle, controls: FrameControls): void {
  const from = controls.place();
  followPointer(press, controls, async (right, down) => {
    const { bounds } = await from;
    const [x, width] = stretched(bounds.x, bounds.width, handle.x, right, controls.minimum.width);
    const [y, height] = stretched(bounds.y, bounds.height, handle.y, down, controls.minimum.height);
    await controls.moveTo({ x, y, width, height });
  });
}

/** Where one direction begins and how long it is, after the edge on its side went `by` further. */
function stretched(
  begin: number,
  length: number,
  side: -1 | 0 | 1,
  by: number,
  minimum: number,
): readonly [begin: number, length: number] {
  const longer = side === 0 ? length : Math.max(minimum, length + side * by);
  return [side === -1 ? begin + length - longer : begin, longer];
}
