/** The checks that both ends make of every view and every action; nothing else passes. */
import { z } from 'zod';
import {
  isRemoteBrowserUrl,
  REMOTE_BROWSER_HEIGHT_MAX,
  REMOTE_BROWSER_IMAGE_MAX,
  REMOTE_BROWSER_KEYS,
  REMOTE_BROWSER_SCROLL_MAX,
  REMOTE_BROWSER_TEXT_MAX,
  REMOTE_BROWSER_WIDTH_MAX,
} from './remote-browser.ts';

const scope = z.string().regex(/^[0-9a-f]{64}$/);
const instanceId = z.string().regex(/^[0-9a-f]{32}$/);
const revision = z.int().min(0);
const tabId = z.string().regex(/^(?:0|[1-9]\d?)$/);
const title = z.string().max(300);
const typedText = z
  .string()
  .max(REMOTE_BROWSER_TEXT_MAX)
  .refine(text => !text.includes('\0'));

const remoteBrowserUrlSchema = z.string().refine(isRemoteBrowserUrl);
const shownUrl = z.union([z.literal(''), remoteBrowserUrlSchema]);

const image = z.strictObject({
  mime: z.literal('image/jpeg'),
  data: z
    .string()
    .max(Math.ceil(REMOTE_BROWSER_IMAGE_MAX / 3) * 4)
    .regex(/^[A-Za-z\d+/]+={0,2}$/),
});

const dialog = z.strictObject({
  type: z.enum(['alert', 'confirm', 'prompt', 'beforeunload']),
  message: z.string().max(2000),
});

export const remoteBrowserViewSchema = z
  .strictObject({
    scope,
    instanceId,
    revision,
    /** Only a ready one can be driven. */
    status: z.enum(['ready', 'closed', 'busy', 'unavailable']),
    url: shownUrl,
    title,
    /** The size of the picture, in whose pixels clicks are counted. */
    viewport: z.strictObject({
      width: z.int().min(1).max(REMOTE_BROWSER_WIDTH_MAX),
      height: z.int().min(1).max(REMOTE_BROWSER_HEIGHT_MAX),
    }),
    image: image.nullable(),
    tabs: z.array(z.strictObject({ id: tabId, title, url: shownUrl })).max(32),
    activeTabId: tabId.nullable(),
    canGoBack: z.boolean(),
    canGoForward: z.boolean(),
    dialog: dialog.nullable().default(null),
  })
  .refine(
    ({ status, image, tabs, activeTabId }) =>
      status !== 'ready' || (image !== null && tabs.some(({ id }) => id === activeTabId)),
  );

const fence = { scope, instanceId, expectedRevision: revision };

export const remoteBrowserActionSchema = z.discriminatedUnion('kind', [
  z.strictObject({ ...fence, kind: z.literal('navigate'), url: remoteBrowserUrlSchema }),
  z.strictObject({ ...fence, kind: z.enum(['back', 'forward', 'reload', 'close']) }),
  z.strictObject({
    ...fence,
    kind: z.literal('click'),
    x: z
      .int()
      .min(0)
      .max(REMOTE_BROWSER_WIDTH_MAX - 1),
    y: z
      .int()
      .min(0)
      .max(REMOTE_BROWSER_HEIGHT_MAX - 1),
    button: z.enum(['left', 'right', 'middle']).optional(),
    double: z.boolean().optional(),
  }),
  z.strictObject({
    ...fence,
    kind: z.literal('scroll'),
    deltaY: z.int().min(-REMOTE_BROWSER_SCROLL_MAX).max(REMOTE_BROWSER_SCROLL_MAX),
  }),
  z.strictObject({ ...fence, kind: z.literal('key'), key: z.enum(REMOTE_BROWSER_KEYS) }),
  z.strictObject({ ...fence, kind: z.literal('type'), text: typedText.min(1) }),
  z.strictObject({ ...fence, kind: z.enum(['selectTab', 'closeTab']), id: tabId }),
  z.strictObject({ ...fence, kind: z.literal('openTab'), url: remoteBrowserUrlSchema.optional() }),
  z.strictObject({
    ...fence,
    kind: z.literal('handleDialog'),
    accept: z.boolean(),
    text: typedText.optional(),
  }),
]);

export type RemoteBrowserView = z.infer<typeof remoteBrowserViewSchema>;
export type RemoteBrowserAction = z.infer<typeof remoteBrowserActionSchema>;

/** Names the view that an action is aimed at: it is refused when the browser has moved on. */
type Fence = 'scope' | 'instanceId' | 'expectedRevision';
type WithoutFence<Action> = Action extends unknown ? Omit<Action, Fence> : never;
/** What is to be done, before it is aimed at a view. */
export type RemoteBrowserDeed = WithoutFence<RemoteBrowserAction>;
