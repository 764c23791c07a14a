/** The desktop tools as agents read them, with what their calls take and how much access they need. */
import { z } from 'zod';
import type { DESKTOP_TOOL_NAMES } from '../../../../domain/agent/agent-tools.ts';
import { ELEMENT_ACTIONS, MAX_SCREENSHOT_SIDE } from '../backends/host-backend.ts';
import type { AccessNeed } from './access-policy.ts';

export type DesktopTool = (typeof DESKTOP_TOOL_NAMES)[number];

export const SNAPSHOT_DEFAULT_DEPTH = 30;
const SNAPSHOT_MAX_DEPTH = 40;

const COORDINATE = z
  .number()
  .describe(
    'Screen coordinate in the screenshot coordinate space (physical pixels on Windows/Linux, points on macOS)',
  );
const POINT = { x: COORDINATE, y: COORDINATE };
const PID = z.int().positive();
const TITLE = z.string().min(1).max(512);
const REFERENCE = z.string().min(1).max(40).describe('Element ref from snapshot, e.g. "s3:e12"');
const NOTCHES = z.int().min(-100).max(100);
const REGION = z
  .object({
    x: z.number().describe('Left edge, absolute screen coordinate'),
    y: z.number().describe('Top edge, absolute screen coordinate'),
    width: z.number().positive(),
    height: z.number().positive(),
  })
  .describe(
    'Capture only this rectangle (absolute screen coordinates, same space as click). Small regions come at full resolution: use them to zoom in on small text',
  );
const WINDOW = z
  .object({ pid: PID.optional(), title: TITLE.optional() })
  .describe(
    'Capture one window (by process id and/or title, as window_list shows them) even when other windows cover it',
  );

interface ToolForm {
  readonly title: string;
  readonly description: string;
  readonly need: AccessNeed;
  /** Without defaults and conversions: the user's card shows what was asked. */
  readonly input: z.ZodObject;
}

export const DESKTOP_TOOLS = {
  screenshot: {
    title: 'Screenshot',
    description: `Capture the user's real screen as a PNG image (downscaled to at most ${MAX_SCREENSHOT_SIDE} px on the long side). Returns the image plus text with the captured area, image size and scale factor so you can convert image pixels back to screen coordinates for click/move/scroll. Optional display index (0 = primary), an absolute region (zoom: small regions come at full resolution) or one window. Windows of apps closed to the agent (password managers, banking, Tarn itself) are painted black. Prefer snapshot to find controls.`,
    need: 'view',
    input: z.object({
      display: z.int().min(0).max(15).describe('Display index, 0 = primary').optional(),
      region: REGION.optional(),
      window: WINDOW.optional(),
    }),
  },
  snapshot: {
    title: 'Snapshot app UI',
    description: `Read the accessibility tree of one application window as an indented list of elements with refs ([s3:e12] role "name" value [x,y,w,h] actions). This is the main way to see and operate an app: act on refs with click_element, set_value and element_action, which work in the background without moving the user's mouse or stealing focus. Defaults to the frontmost app other than Tarn; pass app or pid from window_list. window: index of the app window (0 = its front window).`,
    need: 'view',
    input: z.object({
      app: z
        .string()
        .min(1)
        .max(200)
        .describe('Application name as window_list shows it, e.g. "Finder", "TextEdit", "notepad"')
        .optional(),
      pid: PID.describe('Process id from window_list').optional(),
      window: z.int().min(0).max(50).optional(),
      depth: z
        .int()
        .min(1)
        .max(SNAPSHOT_MAX_DEPTH)
        .describe(`Tree depth limit (default ${SNAPSHOT_DEFAULT_DEPTH})`)
        .optional(),
    }),
  },
  click_element: {
    title: 'Click element',
    description:
      'Press an element from the last snapshot by its ref (buttons, links, menu items, checkboxes, tabs, list rows). Uses the accessibility action, not the mouse: works in background windows. If the element has no press action, use element_action or click at its bounds.',
    need: 'click',
    input: z.object({ ref: REFERENCE }),
  },
  set_value: {
    title: 'Set element value',
    description:
      'Replace the value of an editable element (text field, search box, combo box) from the last snapshot by its ref. Writes through accessibility, without typing keys or taking focus. Follow with element_action confirm or key "enter" when the form needs it.',
    need: 'full',
    input: z.object({ ref: REFERENCE, text: z.string().max(20_000) }),
  },
  element_action: {
    title: 'Element action',
    description:
      'Run a semantic action on an element from the last snapshot: focus, show_menu (context menu), increment/decrement (sliders, steppers), expand/collapse (tree rows, disclosure), select (list/tab item), toggle (checkbox), confirm, cancel, raise (bring its window up). The snapshot lists what each element supports.',
    need: 'click',
    input: z.object({ ref: REFERENCE, action: z.enum(ELEMENT_ACTIONS) }),
  },
  click: {
    title: 'Click',
    description:
      "Move the real mouse to (x, y) in screen coordinates and click. Takes over the user's pointer: prefer click_element when the target has a ref. Defaults to a single left click; button may be left, right or middle; count 1-3.",
    need: 'click',
    input: z.object({
      ...POINT,
      button: z.enum(['left', 'right', 'middle']).optional(),
      count: z.int().min(1).max(3).describe('Number of clicks (2 = double click)').optional(),
    }),
  },
  double_click: {
    title: 'Double click',
    description: 'Double-click the left mouse button at (x, y) in screen coordinates.',
    need: 'click',
    input: z.object(POINT),
  },
  right_click: {
    title: 'Right click',
    description: 'Right-click at (x, y) in screen coordinates (opens context menus).',
    need: 'click',
    input: z.object(POINT),
  },
  move: {
    title: 'Move mouse',
    description: 'Move the mouse cursor to (x, y) in screen coordinates without clicking (hover).',
    need: 'click',
    input: z.object(POINT),
  },
  type: {
    title: 'Type text',
    description:
      "Type text into the focused control of the frontmost app using Unicode keyboard input (any language). Newlines press Enter, tabs press Tab. Prefer set_value with a ref; when typing, focus the app with focus_window first: Tarn's own window never takes input. Typing stops if another app comes to the front.",
    need: 'full',
    input: z.object({ text: z.string().min(1).max(20_000) }),
  },
  key: {
    title: 'Press keys',
    description:
      'Press a key or a key chord in the frontmost app, e.g. "enter", "ctrl+s", "ctrl+shift+p". Separate sequential chords with spaces ("ctrl+a delete"). Chords that switch apps or open launchers (alt+tab, cmd+tab, cmd+space, the Windows key) are refused: use focus_window. Names: ctrl, alt, shift, win/cmd, enter, tab, esc, backspace, delete, insert, up/down/left/right, home, end, pageup, pagedown, space, f1-f12, a-z, 0-9, punctuation.',
    need: 'full',
    input: z.object({ keys: z.string().min(1).max(200) }),
  },
  scroll: {
    title: 'Scroll',
    description:
      'Scroll the mouse wheel at (x, y). dy > 0 scrolls down, dy < 0 up; dx > 0 scrolls right. Units are wheel notches (3 is a typical page step).',
    need: 'click',
    input: z.object({ ...POINT, dx: NOTCHES.optional(), dy: NOTCHES.optional() }),
  },
  window_list: {
    title: 'List windows',
    description:
      'List visible top-level windows front to back: app, title, process id, bounds in screen coordinates, whether it has keyboard focus, and what the agent may do in its app (view / click / full; closed apps show no title).',
    need: 'view',
    input: z.object({}),
  },
  focus_window: {
    title: 'Focus window',
    description:
      'Bring a window to the foreground by title (exact or substring, case-insensitive) and/or process id. Needed before type/key; element tools do not need it.',
    need: 'click',
    input: z.object({ title: TITLE.optional(), pid: PID.optional() }),
  },
} satisfies Readonly<Record<DesktopTool, ToolForm>>;

export type DesktopToolArguments<Name extends DesktopTool> = z.infer<
  (typeof DESKTOP_TOOLS)[Name]['input']
>;
