/** What an agent does inside of one page: it reads the page, points, types, and looks behind it. */
import { isRecord } from '../../../shared/unknown-values.ts';
import type { DevToolsChannel } from '../../../shell/guest-pages.ts';
import { elementBox, focusField, pickOption } from './element-functions.ts';
import { keyEvents } from './key-events.ts';
import { maskedBeginning } from './masked-text.ts';
import { exceptionText, PageJournal } from './page-journal.ts';
import {
  type AxNode,
  nodeLike,
  outlineOf,
  quoted,
  type RefTarget,
  refTargets,
} from './page-outline.ts';
import { callOn, evaluateIn, layoutViewport, textOf } from './protocol-calls.ts';

export const REF = /^e\d{1,10}$/;

const EVALUATE_TIMEOUT_MS = 10_000;
const ANSWER_TEXT_MAX = 24_000;
const REFS_MAX = 5000;

const DOMAINS = ['Runtime', 'Network', 'Log', 'DOM', 'Accessibility', 'Page'];

const DEVICES = {
  mobile: { width: 375, height: 812 },
  tablet: { width: 768, height: 1024 },
} as const;

export type DevicePreset = keyof typeof DEVICES | 'desktop';
export type ColorScheme = 'light' | 'dark' | 'none';
export type MouseButton = 'left' | 'right' | 'middle';

/** The middle of an element, in CSS pixels of the viewport. */
interface Point {
  readonly x: number;
  readonly y: number;
}

interface FoundElement {
  readonly objectId: string;
  /** Undefined for what has no size. */
  readonly middle: Point | undefined;
}

export class PageTools {
  readonly channel: DevToolsChannel;
  readonly journal = new PageJournal();
  /** The oldest first. They outlive a navigation: an element may be found again. */
  readonly #refs = new Map<string, RefTarget>();
  #stopListening: (() => void) | undefined;
  #lookups = 0;

  constructor(channel: DevToolsChannel) {
    this.channel = channel;
  }

  async enable(): Promise<void> {
    this.#stopListening ??= this.channel.on(this.journal.add);
    await Promise.allSettled(DOMAINS.map(domain => this.channel.send(`${domain}.enable`)));
  }

  dispose(): void {
    this.#stopListening?.();
    this.#stopListening = undefined;
  }

  async snapshot(url: string): Promise<string> {
    const nodes = await this.#nodes();
    for (const [ref, target] of refTargets(nodes)) this.#refs.set(ref, target);
    for (const ref of this.#refs.keys()) {
      if (this.#refs.size <= REFS_MAX) break;
      this.#refs.delete(ref);
    }
    return outlineOf(nodes, url);
  }

  /** Fails, or stays away, when nobody in the page answers any more. */
  async alive(): Promise<void> {
    await this.channel.send('Runtime.evaluate', { expression: '1', returnByValue: true });
  }

  /** The entry of a drop-down list has no place where it could be clicked: it is chosen. */
  async click(ref: string): Promise<void> {
    await this.#withElement(ref, async ({ objectId, middle }) => {
      if (middle) return this.clickAt(middle.x, middle.y);
      const answer = await callOn(this.channel, objectId, pickOption);
      if (answer === 'disabled') throw new Error('The option is disabled');
      if (answer !== 'ok') notVisible();
    });
  }

  async clickAt(x: number, y: number, button: MouseButton = 'left', double = false) {
    await this.#mouse('mouseMoved', { x, y });
    for (const clickCount of double ? [1, 2] : [1]) {
      await this.#mouse('mousePressed', { x, y, button, clickCount });
      await this.#mouse('mouseReleased', { x, y, button, clickCount });
    }
  }

  /** Replaces what the field holds. */
  async type(ref: string, text: string): Promise<void> {
    await this.#withElement(ref, async ({ objectId, middle }) => {
      if (!middle) notVisible();
      const answer = await callOn(this.channel, objectId, focusField);
      if (answer === 'sensitive') {
        throw new Error(
          'Sensitive input is not supported: ask the user to fill it in the agent tab',
        );
      }
      if (answer !== 'ok') {
        throw new Error('Ref must be an input, a textarea or an editable element');
      }
      await (text === '' ? this.key('Backspace') : this.insertText(text));
    });
  }

  async insertText(text: string): Promise<void> {
    await this.channel.send('Input.insertText', { text });
  }

  async key(keys: string): Promise<void> {
    for (const event of keyEvents(keys)) await this.channel.send('Input.dispatchKeyEvent', event);
  }

  async scroll(deltaX: number, deltaY: number): Promise<void> {
    const { width, height } = await layoutViewport(this.channel);
    const [x, y] = [Math.round(width / 2), Math.round(height / 2)];
    await this.#mouse('mouseWheel', { x, y, deltaX, deltaY });
  }

  /** Until what was done is drawn; not for long, where nothing is drawn at all. */
  async waitForPaint(): Promise<void> {
    await evaluateIn(
      this.channel,
      () =>
        new Promise<void>(resolve => {
          setTimeout(resolve, 750);
          requestAnimationFrame(() => requestAnimationFrame(() => resolve()));
        }),
    );
  }

  async resize(width: number, height: number): Promise<void> {
    await this.#setDevice({ width, height }, false);
  }

  /** Answers what is emulated now. */
  async emulate(preset?: DevicePreset, colorScheme?: ColorScheme): Promise<string> {
    const notes: string[] = [];
    if (preset === 'desktop') {
      await this.channel.send('Emulation.clearDeviceMetricsOverride');
      await this.channel.send('Emulation.setTouchEmulationEnabled', { enabled: false });
      notes.push('desktop size');
    } else if (preset) {
      const size = DEVICES[preset];
      await this.#setDevice(size, true);
      notes.push(`${preset} ${size.width}×${size.height}`);
    }
    if (colorScheme) {
      const value = colorScheme === 'none' ? '' : colorScheme;
      await this.channel.send('Emulation.setEmulatedMedia', {
        features: [{ name: 'prefers-color-scheme', value }],
      });
      notes.push(`${value || 'system'} color scheme`);
    }
    if (notes.length === 0) throw new Error('Pass a preset, a colorScheme or both');
    return `Emulating ${notes.join(', ')}.`;
  }

  /** Answers the JSON text of the value. */
  async evaluate(expression: string): Promise<string> {
    const { result, exceptionDetails } = await this.channel.send('Runtime.evaluate', {
      expression,
      returnByValue: true,
      awaitPromise: true,
      timeout: EVALUATE_TIMEOUT_MS,
      userGesture: false,
    });
    if (exceptionDetails) {
      const text = exceptionText(exceptionDetails, 'Evaluation failed');
      throw new Error(maskedBeginning(text, ANSWER_TEXT_MAX));
    }
    const { value, description, type } = isRecord(result) ? result : {};
    const text =
      value === undefined
        ? textOf(description) || textOf(type, 'undefined')
        : JSON.stringify(value);
    return maskedBeginning(text, ANSWER_TEXT_MAX);
  }

  /** Whatever is held of the element in the page is let go afterwards. */
  async #withElement(ref: string, use: (element: FoundElement) => Promise<void>): Promise<void> {
    if (!REF.test(ref)) fail('Use a ref from the latest snapshot, e.g. e123');
    this.#lookups += 1;
    const objectGroup = `tarn-locate-${this.#lookups}`;
    try {
      await use(await this.#find(ref, objectGroup));
    } finally {
      await this.channel.send('Runtime.releaseObjectGroup', { objectGroup }).catch(() => {});
    }
  }

  async #find(ref: string, objectGroup: string): Promise<FoundElement> {
    const target = this.#refs.get(ref);
    return (
      (await this.#element(Number(ref.slice(1)), objectGroup)) ??
      (target && (await this.#drawnAnew(target, objectGroup))) ??
      fail(goneText(ref, target))
    );
  }

  async #drawnAnew(target: RefTarget, objectGroup: string): Promise<FoundElement | undefined> {
    const node = nodeLike(await this.#nodes().catch(() => []), target);
    return node === undefined ? undefined : this.#element(node, objectGroup);
  }

  /** Scrolls it into view. */
  async #element(backendNodeId: number, objectGroup: string): Promise<FoundElement | undefined> {
    const { object } = await this.channel
      .send('DOM.resolveNode', { backendNodeId, objectGroup })
      .catch(() => ({ object: undefined }));
    const objectId = isRecord(object) ? textOf(object.objectId) : '';
    const box = objectId && (await callOn(this.channel, objectId, elementBox));
    if (!Array.isArray(box)) return undefined;
    const [x = 0, y = 0, width = 0, height = 0] = box.map(Number);
    return { objectId, middle: width > 0 && height > 0 ? { x, y } : undefined };
  }

  async #nodes(): Promise<readonly AxNode[]> {
    const { nodes } = await this.channel.send('Accessibility.getFullAXTree');
    return Array.isArray(nodes) ? nodes : [];
  }

  async #mouse(type: string, event: object): Promise<void> {
    await this.channel.send('Input.dispatchMouseEvent', { type, ...event });
  }

  /** With the screen's own density. */
  async #setDevice(size: { readonly width: number; readonly height: number }, mobile: boolean) {
    await this.channel.send('Emulation.setDeviceMetricsOverride', {
      ...size,
      deviceScaleFactor: 0,
      mobile,
    });
    await this.channel.send('Emulation.setTouchEmulationEnabled', { enabled: mobile });
  }
}

function goneText(ref: string, target: RefTarget | undefined): string {
  const name = target?.name ? ` ${quoted(target.name, 80)}` : '';
  const described = target ? ` (${target.role}${name})` : '';
  return `The element ${ref}${described} is no longer on the page: the page changed since that snapshot (a script, a click or the page itself re-rendered it). Take browser_snapshot and use a ref from it.`;
}

function notVisible(): never {
  return fail('The element is not visible; scroll or take a new snapshot');
}

function fail(message: string): never {
  throw new Error(message);
}
