import {
  type ClickRequest,
  type HostActionFailure,
  type HostActionResult,
  type PointRequest,
  type ScreenRect,
  type ScrollRequest,
  success,
  type TypeRequest,
} from '../host-backend.ts';
import {
  type Click,
  type Scroll,
  type Validated,
  validateClick,
  validatePoint,
  validateScroll,
  validateText,
} from './arguments.ts';
import type { Chords } from './key-chords.ts';
import { typeText } from './type-text.ts';

/** In the order in which the input scripts take their words. */
export type PointerInput =
  | ({ readonly action: 'click' } & Click)
  | ({ readonly action: 'move' } & PointRequest)
  | ({ readonly action: 'scroll' } & Scroll);

type Done = Promise<{ readonly ok: true } | HostActionFailure>;

const TYPE_MS_PER_CHAR = 5;

/** Pointer and keyboard of a system where scripts move them. */
export abstract class ScriptedInput {
  protected abstract readonly timeoutMs: number;
  /** Of the whole desktop, as far as they are known. */
  protected abstract readonly bounds: ScreenRect | undefined;

  protected abstract point(input: PointerInput): Done;

  protected abstract write(text: string, budgetMs: number): Done;

  protected abstract press(chords: Chords): Done;

  protected abstract readonly parseChords: (keys: unknown) => Validated<Chords>;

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

  async type({ text, check }: TypeRequest): Promise<HostActionResult> {
    const checked = validateText(text);
    if (!checked.ok) return checked;
    const send = async (chunk: string, budgetMs: number) => {
      const done = await this.write(chunk, budgetMs);
      return done.ok ? undefined : done;
    };
    return typeText(checked.value, TYPE_MS_PER_CHAR, this.timeoutMs, send, check);
  }

  async key({ keys }: { readonly keys: string }): Promise<HostActionResult> {
    const chords = this.parseChords(keys);
    if (!chords.ok) return chords;
    const done = await this.press(chords.value);
    return done.ok ? success(`Pressed ${keys.trim()}.`) : done;
  }

  protected describeScroll(steps: string, place: string): string {
    return `Scrolled by ${steps} notches at ${place}.`;
  }
}
