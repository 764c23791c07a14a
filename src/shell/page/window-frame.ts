import type { Rectangle } from '../shell.ts';
import type { FramePlace } from './messages.ts';
import { type FrameControls, followPointer } from './pointer-drag.ts';
import { addResizeHandles } from './resize-handles.ts';

/** A shorter way of the pointer belongs to a click. */
const MOVE_FROM = 4;

export function replaceFrame(controls: FrameControls): void {
  addEventListener('pointerdown', event => {
    if (isOnDragRegion(event)) moveWindow(event, controls);
  });
  addEventListener('dblclick', event => {
    if (isOnDragRegion(event)) controls.toggleMaximized();
  });
  // The way of the pointer would select text.
  addEventListener('mousedown', event => {
    if (isOnDragRegion(event)) event.preventDefault();
  });
  addResizeHandles(controls);
}

function isOnDragRegion({ button, target }: MouseEvent): boolean {
  if (button !== 0 || !(target instanceof Element)) return false;
  return getComputedStyle(target).getPropertyValue('app-region') === 'drag';
}

function moveWindow(press: PointerEvent, controls: FrameControls): void {
  let from: Promise<Rectangle> | undefined;
  followPointer(press, controls, async (right, down) => {
    if (!from && Math.hypot(right, down) < MOVE_FROM) return;
    from ??= controls.place().then(place => normalBoundsUnder(press, place));
    const bounds = await from;
    await controls.moveTo({ ...bounds, x: bounds.x + right, y: bounds.y + down });
  });
}

/** A maximised window shrinks in the hand, which keeps its place along the title. */
function normalBoundsUnder(
  press: PointerEvent,
  { bounds, normal, maximized }: FramePlace,
): Rectangle {
  if (!maximized) return bounds;
  const along = (press.screenX - bounds.x) / bounds.width;
  return { ...normal, x: Math.round(press.screenX - along * normal.width), y: bounds.y };
}
