/**
 * Lets something follow the pointer from a press to its release. Only one step is under way at a
 * time, and the next one goes to where the pointer is by then.
 */
import type { Emitter } from '../../shared/emitter.ts';
import type { Rectangle } from '../shell.ts';
import type { FramePlace, Point } from './messages.ts';

/** What a drag can learn of its window, and do to it. */
export interface FrameControls {
  readonly minimum: Pick<Rectangle, 'width' | 'height'>;
  /** Tells of changes. */
  readonly maximized: Emitter<boolean>;
  place(): Promise<FramePlace>;
  pointer(): Promise<Point | undefined>;
  moveTo(bounds: Rectangle): Promise<void>;
  toggleMaximized(): void;
}

export function followPointer(
  press: PointerEvent,
  screen: { pointer(): Promise<Point | undefined> },
  step: (right: number, down: number) => Promise<void>,
): void {
  const surface = press.target;
  if (!(surface instanceof Element)) return;
  const from = { x: press.screenX, y: press.screenY };
  let newest: PointerEvent | undefined;
  let stepping = false;
  // Else the pointer would be lost where it leaves the window.
  surface.setPointerCapture(press.pointerId);

  const follow = async () => {
    if (stepping) return;
    stepping = true;
    while (newest) {
      const { screenX, screenY } = newest;
      newest = undefined;
      // While the window moves, its page is wrong about the screen.
      const { x, y } = (await screen.pointer()) ?? { x: screenX, y: screenY };
      await step(x - from.x, y - from.y);
    }
    stepping = false;
  };
  const move = (event: Event) => {
    if (!(event instanceof PointerEvent)) return;
    newest = event;
    follow().catch(reportError);
  };
  surface.addEventListener('pointermove', move);
  surface.addEventListener(
    'lostpointercapture',
    () => surface.removeEventListener('pointermove', move),
    { once: true },
  );
}
