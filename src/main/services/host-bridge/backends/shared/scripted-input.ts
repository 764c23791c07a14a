import {
  type ClickRequest,
  type HostActionFailure,
  type HostActionResult,
  type PointRequest,
  type ScreenRect,
  type ScrollRequest,
  success,
} from '../host-backend.ts';
import {
  type Click,
  type Scroll,
  validateClick,
  validatePoint,
  validateScroll,
} from './arguments.ts';

/** In the order in which the input scripts take their words. */
export type PointerInput =
  | ({ readonly action: 'click' } & Click)
  | ({ readonly action: 'move' } & PointRequest)
  | ({ readonly action: 'scroll' } & Scroll);

/** The pointer of a system where a script moves it. */
export abstract class ScriptedPointer {
  /** Of the whole desktop, as far as they are known. */
  protected abstract readonly bounds: ScreenRect | undefined;

  protected abstract point(input: PointerInput): Promise<{ readonly ok: true } | HostActionFailure>;

  async click(request: ClickRequest): Promise<HostActionResult> {
    const checked = validateClick(request, this.bounds);
    if (!checked.ok) return checked;
    const { x, y, button, count } = checked.value;
    const done = await this.point({ action: 'click', ...checked.value });
    return done.ok ? success(`Clicked ${button} button ${count}x at (${x}, ${y}).`) : done;
  }

  async move(request: PointRequest): Promise<HostActionResult> {
    const checked = validatePoint(request, this.bounds);
    if (!checked.ok) return checked;
    const { x, y } = checked.value;
    const done = await this.point({ action: 'move', ...checked.value });
    return done.ok ? success(`Moved the cursor to (${x}, ${y}).`) : done;
  }

  async scroll(request: ScrollRequest): Promise<HostActionResult> {
    const checked = validateScroll(request, this.bounds);
    if (!checked.ok) return checked;
    const { x, y, dx, dy } = checked.value;
    const done = await this.point({ action: 'scroll', ...checked.value });
    return done.ok ? success(this.describeScroll(`(${dx}, ${dy})`, `(${x}, ${y})`)) : done;
  }

  protected describeScroll(steps: string, place: string): string {
    return `Scrolled by ${steps} notches at ${place}.`;
  }
}
