/**
 * The desktop of Linux with X11, reached by the protocol of its server. On Wayland no program may look
 * at others or act in them.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import type { X11Connection } from '../../../../../shell/system/x11-connection.ts';
import {
  type FocusRequest,
  failure,
  HOST_ACTION_TIMEOUT_MS,
  type HostActionResult,
  type HostBackend,
  type HostBackendOptions,
  MAX_SCREENSHOT_SIDE,
  type ScreenRect,
  type ScreenshotRequest,
  success,
} from '../host-backend.ts';
import {
  validateClick,
  validatePoint,
  validateScreenshot,
  validateScroll,
  validateText,
} from '../shared/arguments.ts';
import { focusResult, validateFocus } from '../shared/focus-request.ts';
import { parseChords } from '../shared/key-chords.ts';
import { screenshotCaption } from '../shared/screenshots.ts';
import { typeText } from '../shared/type-text.ts';
import { symbolOf } from './key-names.ts';
import { blacken, encodePng, shrink } from './picture.ts';
import { type Capture, captureScreen, captureWindow } from './x11-capture.ts';
import { X11Keyboard } from './x11-keyboard.ts';
import { X11Pointer } from './x11-pointer.ts';
import { X11Reach } from './x11-reach.ts';
import { readScreen } from './x11-windows.ts';

const TYPE_MS_PER_CHAR = 20;
const KEY_PAUSE_MS = 40;
const CLICK_PAUSE_MS = 80;
const NOTCH_PAUSE_MS = 30;
const FOCUS_LIMIT_MS = 3000;
const FOCUS_LOOK_MS = 50;
/** Window managers may refuse a program that takes the focus, but never a pager. */
const FROM_A_PAGER = 2;

const BUTTONS = { left: 1, middle: 2, right: 3 } as const;
const [WHEEL_UP, WHEEL_DOWN, WHEEL_LEFT, WHEEL_RIGHT] = [4, 5, 6, 7];

const NO_ELEMENTS =
  'На Linux чтение элементов окна пока не поддерживается (нужен AT-SPI): используйте screenshot и click';
const NO_ELEMENT_ACTIONS =
  'На Linux действия с элементами пока не поддерживаются: используйте click и type';

export interface LinuxBackendOptions extends Pick<HostBackendOptions, 'timeoutMs'> {
  readonly env?: NodeJS.ProcessEnv;
}

export function createLinuxBackend(options: LinuxBackendOptions = {}): HostBackend {
  const { env = process.env, timeoutMs = HOST_ACTION_TIMEOUT_MS } = options;
  const reach = new X11Reach(env, timeoutMs);
  let knownBounds: ScreenRect | undefined;

  async function act(
    work: (connection: X11Connection) => Promise<string>,
  ): Promise<HostActionResult> {
    try {
      return success(await reach.act(work));
    } catch (error) {
      return failure(messageOf(error));
    }
  }

  async function screenshot(request: ScreenshotRequest): Promise<HostActionResult> {
    const checked = validateScreenshot(request);
    if (!checked.ok) return checked;
    const { display, region, window, mask = [] } = checked.value;
    const notes: string[] = [];
    if (display !== 0) {
      notes.push(
        `Display index ${display} is not supported on Linux; the whole virtual screen was captured.`,
      );
    }
    let capture: Capture;
    try {
      if (window) {
        const { covered, ...captured } = await reach.look(screen => captureWindow(screen, window));
        if (covered) notes.push('Parts of the window that other windows cover are black.');
        capture = captured;
      } else {
        capture = await reach.look(screen => captureScreen(screen, region));
      }
    } catch (error) {
      return failure(`Не удалось сделать снимок экрана: ${messageOf(error)}`);
    }
    const { picture, area } = capture;
    if (!window && !region) knownBounds = area;
    blacken(
      picture,
      mask.map(rect => ({ ...rect, x: rect.x - area.x, y: rect.y - area.y })),
    );
    const image = shrink(picture, MAX_SCREENSHOT_SIDE);
    const { x, y, width, height } = area;
    const label = region ? `region (${x}, ${y}, ${width}x${height})` : 'the virtual screen';
    const caption = screenshotCaption({
      label: window ? `window "${window.title}"` : label,
      originX: x,
      originY: y,
      width,
      height,
      imageWidth: image.width,
      imageHeight: image.height,
      scale: image.width / width,
    });
    return success([caption, ...notes].join('\n'), await encodePng(image));
  }

  async function focusWindow(request: FocusRequest): Promise<HostActionResult> {
    const valid = validateFocus(request);
    if (!valid.ok) return valid;
    const { title = '', pid, window } = valid.value;
    try {
      return await reach.act(async screen => {
        const { windows } = await readScreen(screen);
        const wanted = windows.find(each =>
          window
            ? each.id === window.id
            : each.title.includes(title) && (pid === undefined || each.pid === pid),
        );
        if (!wanted) return failure('Окно не найдено');
        const foreground = await activate(screen, Number(wanted.id));
        return focusResult(
          { ...wanted, foreground },
          'The window manager has not brought it forward',
        );
      });
    } catch (error) {
      return failure(messageOf(error));
    }
  }

  return {
    platform: 'linux',
    close: () => reach.close(),

    async permissions() {
      try {
        await reach.act(X11Pointer.of);
        return { screenRecording: 'granted', accessibility: 'granted' };
      } catch {
        return { screenRecording: 'missing', accessibility: 'missing' };
      }
    },

    screenshot,

    async click(request) {
      const click = validateClick(request, knownBounds);
      if (!click.ok) return click;
      const { x, y, button, count } = click.value;
      return act(async screen => {
        const pointer = await X11Pointer.of(screen);
        await pointer.moveTo({ x, y });
        await pointer.press(BUTTONS[button], count, CLICK_PAUSE_MS);
        return `Clicked ${button} button ${count}x at (${x}, ${y}).`;
      });
    },

    async move(request) {
      const point = validatePoint(request, knownBounds);
      if (!point.ok) return point;
      return act(async screen => {
        await (await X11Pointer.of(screen)).moveTo(point.value);
        return `Moved the cursor to (${point.value.x}, ${point.value.y}).`;
      });
    },

    async type({ text, check }) {
      const valid = validateText(text);
      if (!valid.ok) return valid;
      const send = async (chunk: string, budgetMs: number) => {
        try {
          await reach.act(
            async screen => (await X11Keyboard.of(screen)).type(chunk, TYPE_MS_PER_CHAR),
            budgetMs,
          );
          return undefined;
        } catch (error) {
          return failure(messageOf(error));
        }
      };
      return typeText(valid.value, TYPE_MS_PER_CHAR, timeoutMs, send, check);
    },

    async key({ keys }) {
      const chords = parseChords(keys, symbolOf);
      if (!chords.ok) return chords;
      return act(async screen => {
        await (await X11Keyboard.of(screen)).press(chords.value, KEY_PAUSE_MS);
        return `Pressed ${keys.trim()}.`;
      });
    },

    async scroll(request) {
      const scroll = validateScroll(request, knownBounds);
      if (!scroll.ok) return scroll;
      const { x, y, dx, dy } = scroll.value;
      return act(async screen => {
        const pointer = await X11Pointer.of(screen);
        await pointer.moveTo({ x, y });
        await pointer.press(dy > 0 ? WHEEL_DOWN : WHEEL_UP, Math.abs(dy), NOTCH_PAUSE_MS);
        await pointer.press(dx > 0 ? WHEEL_RIGHT : WHEEL_LEFT, Math.abs(dx), NOTCH_PAUSE_MS);
        return `Scrolled by (${dx}, ${dy}) notches at (${x}, ${y}).`;
      });
    },

    screenState: () => reach.look(readScreen).catch(() => null),
    snapshot: async () => ({ ok: false, error: NO_ELEMENTS, elements: [], truncated: false }),
    elementAction: async () => failure(NO_ELEMENT_ACTIONS),
    focusWindow,
  };
}

/** Whether the window came to the front in time. */
async function activate(screen: X11Connection, window: number): Promise<boolean> {
  const message = screen.atom('_NET_ACTIVE_WINDOW');
  screen.send(client =>
    client.SendClientMessage(screen.root, window, message, 32, [FROM_A_PAGER, 0, 0]),
  );
  for (let waited = 0; waited < FOCUS_LIMIT_MS; waited += FOCUS_LOOK_MS) {
    const [active] = await screen.readNumbers(screen.root, '_NET_ACTIVE_WINDOW');
    if (active === window) return true;
    await pause(FOCUS_LOOK_MS);
  }
  return false;
}
