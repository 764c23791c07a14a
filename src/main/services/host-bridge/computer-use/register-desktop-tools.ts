/** The tools with which the agent sees and drives the applications on the user's desktop. */
import { setTimeout as pause } from 'node:timers/promises';
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import type { z } from 'zod';
import {
  appOf,
  type ElementActionRequest,
  failure,
  type HostActionResult,
  type HostApp,
  type ScreenRect,
  type ScreenshotRequest,
  success,
} from '../backends/host-backend.ts';
import { NO_KEYS, splitChords } from '../backends/shared/key-chords.ts';
import type { ActionArguments } from './describe-action.ts';
import { describeWindows } from './describe-windows.ts';
import {
  DESKTOP_TOOLS,
  type DesktopTool,
  type DesktopToolArguments,
  SNAPSHOT_DEFAULT_DEPTH,
} from './desktop-tool-forms.ts';
import { matchWindow, namedApp, type WantedWindow } from './find-window.ts';
import { screenMask } from './screen-judgement.ts';
import { formatSnapshot, SnapshotStore } from './snapshot-store.ts';
import { pressesEscape, switchingChord } from './switching-chords.ts';
import {
  type FindTarget,
  failed,
  type GuardContext,
  type GuardedAction,
  ToolGuard,
  UNKNOWN_SCREEN,
} from './tool-guard.ts';
import { clampText, shorten } from './tool-texts.ts';

const SNAPSHOT_MAX_NODES = 800;
const BETWEEN_CHORDS_MS = 150;
const SCREENSHOT_TRIES = 3;
const ELEMENT_NAME_LENGTH = 40;

const WINDOW_NOT_FOUND = 'Окно не найдено: посмотрите window_list';
const SCREEN_NOT_MASKED =
  'Не удалось определить окна на экране, поэтому скрыть закрытые для агента окна нельзя: снимок не сделан';
const SCREEN_NOT_STILL =
  'Закрытые для агента окна двигались во время снимка, поэтому он не сделан: повторите';

export function registerDesktopTools(server: McpServer, context: GuardContext): void {
  const { backend, lock } = context;
  const guard = new ToolGuard(context);
  const snapshots = new SnapshotStore();

  function tool<Name extends DesktopTool>(
    name: Name,
    handler: (args: DesktopToolArguments<Name>, signal: AbortSignal) => Promise<CallToolResult>,
  ): void {
    const { title, description, input, need } = DESKTOP_TOOLS[name];
    const inputSchema: z.ZodObject = input;
    const annotations = need === 'view' ? { readOnlyHint: true } : {};
    const config = { title, description, inputSchema, annotations };
    // The protocol's package has checked them against that very schema.
    server.registerTool(name, config, (args, { signal }) =>
      handler(args as DesktopToolArguments<Name>, signal),
    );
  }

  function act(
    kind: DesktopTool,
    args: ActionArguments,
    signal: AbortSignal,
    target: FindTarget,
    run: GuardedAction['run'],
  ): Promise<CallToolResult> {
    return guard.guarded({ kind, need: DESKTOP_TOOLS[kind].need, args, signal, target, run });
  }

  tool('screenshot', (args, signal) => {
    const { window } = args;
    const target: FindTarget = window
      ? windowTarget(
          window,
          'На этой платформе нельзя снять отдельное окно',
          'Укажите pid или title окна',
        )
      : wholeScreen;
    return act('screenshot', args, signal, target, app => maskedScreenshot(args, app));
  });

  tool('snapshot', (args, signal) => {
    const { window, depth = SNAPSHOT_DEFAULT_DEPTH } = args;
    const target = async () => {
      const screen = await guard.screen();
      const app = namedApp(screen, args);
      if (typeof app === 'string' || !screen) return String(app);
      return { app, context: guard.describeApp(app, screen.judgement) };
    };
    return act('snapshot', args, signal, target, app => readElements(app, window, depth));
  });

  tool('click_element', (args, signal) =>
    actOnElement('click_element', args, signal, { action: 'press' }),
  );

  tool('set_value', (args, signal) =>
    actOnElement('set_value', args, signal, { action: 'set_value', value: args.text }),
  );

  tool('element_action', (args, signal) =>
    actOnElement('element_action', args, signal, { action: args.action }),
  );

  tool('click', (args, signal) => atPoint('click', args, signal, () => backend.click(args)));

  tool('double_click', (args, signal) =>
    atPoint('double_click', args, signal, () =>
      backend.click({ ...args, button: 'left', count: 2 }),
    ),
  );

  tool('right_click', (args, signal) =>
    atPoint('right_click', args, signal, () =>
      backend.click({ ...args, button: 'right', count: 1 }),
    ),
  );

  tool('move', (args, signal) => atPoint('move', args, signal, () => backend.move(args)));

  tool('type', (args, signal) => {
    const stillIn = guard.stillIn(signal);
    return act('type', args, signal, guard.keyboardTarget, app =>
      backend.type({ text: args.text, check: stillIn(app) }),
    );
  });

  tool('key', async (args, signal) => {
    const chords = splitChords(args.keys);
    if (chords.length === 0) return failed(NO_KEYS);
    const switching = chords.find(chord => switchingChord(chord, backend.platform));
    if (switching !== undefined) {
      return failed(
        `Сочетание «${switching}» переключает приложения или открывает системное меню: используйте focus_window`,
      );
    }
    const stillIn = guard.stillIn(signal);
    return act('key', args, signal, guard.keyboardTarget, app => pressChords(chords, stillIn(app)));
  });

  tool('scroll', (args, signal) => atPoint('scroll', args, signal, () => backend.scroll(args)));

  tool('window_list', (args, signal) =>
    act('window_list', args, signal, wholeScreen, async () => {
      const screen = await guard.screen();
      return screen
        ? success(describeWindows(screen))
        : failure('Не удалось определить окна на экране');
    }),
  );

  tool('focus_window', (args, signal) =>
    act(
      'focus_window',
      args,
      signal,
      windowTarget(args, UNKNOWN_SCREEN, 'Укажите title или pid окна'),
      async app => {
        const screen = await guard.screen();
        const window = screen && matchWindow(screen, { ...args, pid: app?.pid });
        return window ? backend.focusWindow({ ...args, window }) : failure(WINDOW_NOT_FOUND);
      },
    ),
  );

  function atPoint(
    kind: DesktopTool,
    args: ActionArguments & { readonly x: number; readonly y: number },
    signal: AbortSignal,
    run: GuardedAction['run'],
  ): Promise<CallToolResult> {
    return act(kind, args, signal, guard.pointerTarget(args.x, args.y), run);
  }

  function windowTarget(wanted: WantedWindow, unknown: string, unnamed: string): FindTarget {
    return async () => {
      const screen = await guard.screen();
      if (!screen) return unknown;
      if (wanted.pid === undefined && wanted.title === undefined) return unnamed;
      const window = matchWindow(screen, wanted);
      if (!window) return WINDOW_NOT_FOUND;
      return { app: appOf(window), context: guard.describeApp(window, screen.judgement) };
    };
  }

  /** What opens or moves while the picture is taken must not be on it either. */
  async function maskedScreenshot(
    request: Omit<ScreenshotRequest, 'window' | 'mask'> & {
      readonly window?: WantedWindow | undefined;
    },
    app: HostApp | null,
  ): Promise<HostActionResult> {
    const { display, region } = request;
    let screen = await guard.screen();
    for (let tries = 0; tries < SCREENSHOT_TRIES; tries += 1) {
      if (!screen) return failure(SCREEN_NOT_MASKED);
      const window = request.window && matchWindow(screen, { ...request.window, pid: app?.pid });
      if (request.window && !window) return failure(WINDOW_NOT_FOUND);
      const mask = screenMask(screen.state, screen.judgement, window);
      const result = await backend.screenshot({
        display,
        region,
        window,
        ...(mask.length > 0 && { mask }),
      });
      if (!result.ok) return result;
      screen = await guard.screen();
      if (screen && hides(mask, screenMask(screen.state, screen.judgement, window))) return result;
    }
    return failure(SCREEN_NOT_STILL);
  }

  async function readElements(
    app: HostApp | null,
    window: number | undefined,
    depth: number,
  ): Promise<HostActionResult> {
    if (!app) return failure(UNKNOWN_SCREEN);
    const read = await backend.snapshot({
      pid: app.pid,
      window,
      depth,
      maxNodes: SNAPSHOT_MAX_NODES,
    });
    if (!read.ok) return failure(read.error || 'Не удалось прочитать элементы окна');
    const snapshot = snapshots.add(app, read.window ?? '', read.elements);
    const unit = backend.platform === 'darwin' ? 'points' : 'physical pixels';
    return success(clampText(formatSnapshot(snapshot, { unit, truncated: read.truncated })));
  }

  function actOnElement(
    kind: DesktopTool,
    args: ActionArguments & { readonly ref: string },
    signal: AbortSignal,
    action: Pick<ElementActionRequest, 'action' | 'value'>,
  ): Promise<CallToolResult> {
    const target: FindTarget = async () => {
      const found = snapshots.lookup(args.ref);
      if (typeof found === 'string') return found;
      const { app } = found.snapshot;
      const { role, name } = found.element;
      const element = name ? `${role} «${shorten(name, ELEMENT_NAME_LENGTH)}»` : role;
      return { app, context: { ...guard.describeApp(app, await context.judgement()), element } };
    };
    return act(kind, args, signal, target, async () => {
      const found = snapshots.lookup(args.ref);
      if (typeof found === 'string') return failure(found);
      const { app, window } = found.snapshot;
      const { path, role, name } = found.element;
      return backend.elementAction({ pid: app.pid, path, role, name, window, ...action });
    });
  }

  async function pressChords(
    chords: readonly string[],
    check: () => Promise<string | null>,
  ): Promise<HostActionResult> {
    for (const [index, chord] of chords.entries()) {
      const progress = `Нажато ${index} из ${chords.length} сочетаний, затем`;
      if (index > 0) {
        await pause(BETWEEN_CHORDS_MS);
        const reason = await check();
        if (reason) return failure(`${progress} остановлено: ${reason}`);
        // Many keys take longer than the desktop stays with a chat that does nothing.
        lock.touch();
      }
      const result = await pressChord(chord);
      if (!result.ok) return index === 0 ? result : failure(`${progress} ошибка: ${result.error}`);
    }
    return success(`Pressed ${chords.join(' ')}.`);
  }

  /** The agent's own Escape doesn't stop it. */
  async function pressChord(chord: string): Promise<HostActionResult> {
    if (!pressesEscape(chord)) return backend.key({ keys: chord });
    await lock.disarmStopKey();
    try {
      return await backend.key({ keys: chord });
    } finally {
      await lock.armStopKey();
    }
  }
}

const wholeScreen: FindTarget = async () => ({ app: null, context: {} });

function hides(mask: readonly ScreenRect[], wanted: readonly ScreenRect[]): boolean {
  return wanted.every(({ x, y, width, height }) =>
    mask.some(
      area =>
        area.x <= x &&
        area.y <= y &&
        area.x + area.width >= x + width &&
        area.y + area.height >= y + height,
    ),
  );
}
