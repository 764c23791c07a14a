/** The tools with which an agent puts cards into its chat: their names, inputs and descriptions. */
import { z } from 'zod';

export const UI_TOOLS = [
  'recap',
  'chapter',
  'show',
  'widget',
  'send_file',
  'propose_task',
] as const;
export type UiTool = (typeof UI_TOOLS)[number];

const MAX_WIDGET_BYTES = 262_144;
const RECAP_ACTIONS_MAX = 3;
const PATH_MAX = 4096;
const URL_MAX = 4096;
const LINE_MAX = 10_000_000;

const PREVIEW_PAGE = /^tarn-preview:\/\/[0-9a-f]{48}\//;
const WEB_PAGE = /^https?:/i;

/** The name that a task gives to a server that shows its work. */
export const SERVER_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,39}$/;

/** Whether the address is one that a preview opens: a web page, or a page that the application serves. */
export function isPreviewUrl(url: string): boolean {
  return URL.canParse(url) && (WEB_PAGE.test(url) || PREVIEW_PAGE.test(url));
}

const text = (maximum: number) => z.string().trim().min(1).max(maximum);
const path = z.string().min(1).max(PATH_MAX);
const label = text(40);

const recapAction = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('reply'), label, text: text(2000).exactOptional() }),
  z.strictObject({ kind: z.literal('commit'), label, message: text(2000) }),
  z.strictObject({ kind: z.literal('open_changes'), label }),
  z.strictObject({
    kind: z.literal('open_preview'),
    label,
    url: z
      .string()
      .max(URL_MAX)
      .refine(isPreviewUrl, 'the address must be a web page or a preview page'),
  }),
]);

/** What the agent gives to each tool. */
export const UI_SCHEMAS = {
  recap: z.strictObject({
    recap: text(1200),
    ask: text(200).exactOptional(),
    actions: z.array(recapAction).max(RECAP_ACTIONS_MAX).exactOptional(),
  }),
  chapter: z.strictObject({
    title: text(60),
    summary: text(200).exactOptional(),
  }),
  show: z.strictObject({
    pane: z.enum(['files', 'changes', 'terminal', 'browser']),
    path: path.exactOptional(),
    line: z.int().min(1).max(LINE_MAX).exactOptional(),
    server: z.string().regex(SERVER_NAME).exactOptional(),
  }),
  widget: z.strictObject({
    title: text(80),
    html: z.string().min(1).max(MAX_WIDGET_BYTES),
  }),
  send_file: z.strictObject({
    path,
    caption: text(300).exactOptional(),
  }),
  propose_task: z.strictObject({
    title: text(80),
    brief: text(4000),
  }),
} satisfies Record<UiTool, z.ZodObject>;

/** What the model reads with each tool. */
export const UI_DESCRIPTIONS: Readonly<Record<UiTool, string>> = {
  recap:
    'Ends your turn: make it the last call, and write nothing after it. ' +
    'Give a recap of two to three sentences: what changed, and what is not done or not verified. ' +
    'Optionally ask the user one question, and offer up to three actions: ' +
    '"reply" (a button that sends its label as the answer), "commit" (with a commit message), ' +
    '"open_changes", and "open_preview" (with the address of a web page or a preview).',
  chapter:
    'Marks the start of a new phase of the work, such as exploration, implementation or verification, ' +
    'with a short title and optionally a summary of one line.',
  show:
    'Opens a pane for the user: "files" (with a path, and a line in it), "changes" (with a path), ' +
    '"terminal", or "browser" (with the name of a preview server). ' +
    'It opens once if this chat is on screen; otherwise the user sees a link.',
  widget:
    'Shows an HTML or SVG widget in the feed, such as a diagram or a small calculator. ' +
    'It has no network access. Its script may call sendPrompt(text) to put a text into the ' +
    "user's message field. The page is transparent and lies on a card of the application, in its " +
    'light or dark theme: leave the background of the page unset, and colour with the style ' +
    'variables --surface, --surface-alt, --text, --muted, --border, --accent, --accent-fg, ' +
    '--success, --warning, --error, --info, --font and --radius instead of fixed colours.',
  send_file:
    'Hands a file of this task to the user: a pinned card in the feed, with a notification. ' +
    'Use it for a finished deliverable.',
  propose_task:
    'Proposes a separate task that you noticed and that is not part of the current one. ' +
    'Give a title and a brief that can be understood on its own: ' +
    'the user may start it as a new chat in the same project, or not.',
};

/** Each tool as the engine knows it on this computer, and as it does on a remote server. */
export const UI_TOOL_NAMES: Readonly<Record<UiTool, readonly string[]>> = {
  recap: ['host_ui_recap', 'ui_recap'],
  chapter: ['host_ui_chapter', 'ui_chapter'],
  show: ['host_ui_show', 'ui_show'],
  widget: ['host_ui_widget', 'ui_widget'],
  send_file: ['host_ui_send_file', 'ui_send_file'],
  propose_task: ['host_ui_propose_task', 'ui_propose_task'],
};

export function uiToolOf(engineTool: string): UiTool | null {
  return UI_TOOLS.find(tool => UI_TOOL_NAMES[tool].includes(engineTool)) ?? null;
}
