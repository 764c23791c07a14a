/**
 * Shows the page of a chat's agent to a window of another computer, as still pictures. Each picture
 * has a revision, and whoever acts names the one that they see: nobody clicks on what has changed.
 */
import { hash, randomBytes } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import type { AgentTabAction } from '../../../domain/browser/agent-tab.ts';
import {
  isRemoteBrowserUrl,
  REMOTE_BROWSER_HEIGHT_MAX,
  REMOTE_BROWSER_IMAGE_MAX,
  REMOTE_BROWSER_WIDTH_MAX,
} from '../../../domain/browser/remote-browser.ts';
import type {
  RemoteBrowserAction,
  RemoteBrowserDeed,
  RemoteBrowserView,
} from '../../../domain/browser/remote-browser-schema.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { cutText } from '../../../shared/plain-text.ts';
import { isRecord, messageOf } from '../../../shared/unknown-values.ts';
import type { DevToolsChannel } from '../../../shell/guest-pages.ts';
import { log } from '../log/log.ts';
import type { AgentPage } from './agent-page.ts';
import { evaluateIn, layoutViewport, textOf, type ViewportSize } from './protocol-calls.ts';

const PAINT_TIMEOUT_MS = 1000;
/** Tried in this order until the picture is small enough to send. */
const QUALITIES = [80, 65, 50, 35];
const TITLE_MAX = 300;
/** There is one page, and so one tab. */
const TAB = '0';

export interface FramedTabsOptions {
  readonly page: (chatId: string) => AgentPage | undefined;
  readonly go: (chatId: string, action: AgentTabAction) => Promise<void>;
}

interface Framing {
  revision: number;
  /** How many CSS pixels of the page make one of its last picture. */
  scale: number;
}

interface FramedSize extends ViewportSize {
  readonly scale: number;
}

export class FramedTabs {
  readonly #options: FramedTabsOptions;
  /** Of this run: whoever saw an earlier one has to look again. */
  readonly #instanceId = randomBytes(16).toString('hex');
  readonly #framings = new Map<string, Framing>();

  constructor(options: FramedTabsOptions) {
    this.#options = options;
  }

  async view(chatId: string): Promise<RemoteBrowserView> {
    const framing = this.#framings.get(chatId) ?? { revision: 1, scale: 1 };
    this.#framings.set(chatId, framing);
    const identity = { scope: scopeOf(chatId), instanceId: this.#instanceId };
    const page = this.#options.page(chatId);
    if (!page) return { ...NO_VIEW, ...identity, revision: framing.revision };

    const { channel } = page.tools;
    const { scale, ...viewport } = framedSize(await page.bounded(layoutViewport(channel)));
    framing.scale = scale;
    const data = await page.bounded(framedPicture(channel, scale)).catch(error => {
      log(`browser: no picture for another window: ${messageOf(error)}`);
      return null;
    });
    const state = page.guest.state;
    const url = isRemoteBrowserUrl(state.url) ? state.url : '';
    const title = cutText(state.title, TITLE_MAX);
    return {
      ...identity,
      revision: framing.revision,
      status: data ? 'ready' : 'unavailable',
      url,
      title,
      viewport,
      image: data ? { mime: 'image/jpeg', data } : null,
      tabs: data ? [{ id: TAB, title, url }] : [],
      activeTabId: data ? TAB : null,
      canGoBack: state.canGoBack,
      canGoForward: state.canGoForward,
      dialog: null,
    };
  }

  /** Gives the view of what came of it. */
  async act(chatId: string, action: RemoteBrowserAction): Promise<RemoteBrowserView> {
    const framing = this.#framings.get(chatId);
    const isAimed =
      action.scope === scopeOf(chatId) &&
      action.instanceId === this.#instanceId &&
      action.expectedRevision === framing?.revision;
    if (!framing || !isAimed) throw new VerdalError('remote-browser-stale-view');
    const page = this.#options.page(chatId);
    if (!page) throw new VerdalError('remote-browser-closed');
    framing.revision += 1;
    await this.#do(page, action, framing.scale);
    if (this.#options.page(chatId) === page) await waitForFrame(page);
    return this.view(chatId);
  }

  /** Where a point of the last picture lies on the page, in CSS pixels. */
  pointOf(chatId: string, x: number, y: number): { readonly x: number; readonly y: number } {
    const scale = this.scaleOf(chatId);
    return { x: x * scale, y: y * scale };
  }

  scaleOf(chatId: string): number {
    return this.#framings.get(chatId)?.scale ?? 1;
  }

  async #do(page: AgentPage, action: RemoteBrowserDeed, scale: number): Promise<void> {
    const { tools, chatId } = page;
    switch (action.kind) {
      case 'navigate':
      case 'back':
      case 'forward':
      case 'reload':
      case 'close':
        return this.#options.go(chatId, action);
      case 'closeTab':
        return this.#options.go(chatId, { kind: 'close' });
      case 'openTab': {
        const { url } = action;
        return url === undefined ? undefined : this.#options.go(chatId, { kind: 'navigate', url });
      }
      case 'selectTab':
        return undefined;
      case 'click': {
        const { x, y, button, double } = action;
        return page.bounded(tools.clickAt(x * scale, y * scale, button, double));
      }
      case 'scroll':
        return page.bounded(tools.scroll(0, action.deltaY));
      case 'key':
        return page.bounded(tools.key(action.key));
      case 'type':
        return page.bounded(tools.insertText(action.text));
      case 'handleDialog':
        // A view never tells of a dialog.
        throw new VerdalError('remote-browser-stale-view');
    }
  }
}

const NO_VIEW = {
  status: 'closed',
  url: '',
  title: '',
  viewport: { width: REMOTE_BROWSER_WIDTH_MAX, height: REMOTE_BROWSER_HEIGHT_MAX },
  image: null,
  tabs: [],
  activeTabId: null,
  canGoBack: false,
  canGoForward: false,
  dialog: null,
} satisfies Partial<RemoteBrowserView>;

/** As large as a picture may be, and never larger than the page. */
function framedSize({ width, height }: ViewportSize): FramedSize {
  const fit = Math.min(1, REMOTE_BROWSER_WIDTH_MAX / width, REMOTE_BROWSER_HEIGHT_MAX / height);
  const framed = {
    width: Math.max(1, Math.round(width * fit)),
    height: Math.max(1, Math.round(height * fit)),
  };
  return { ...framed, scale: width / framed.width };
}

function scopeOf(chatId: string): string {
  return hash('sha256', `agent-tab\0${chatId}`);
}

/** A JPEG file as base64; null when it can't be made small enough. */
async function framedPicture(channel: DevToolsChannel, scale: number): Promise<string | null> {
  const place = await evaluateIn(channel, () => {
    const { pageLeft, pageTop } = visualViewport ?? { pageLeft: scrollX, pageTop: scrollY };
    return [pageLeft, pageTop, innerWidth, innerHeight, devicePixelRatio];
  });
  const [x = 0, y = 0, width = 1, height = 1, density = 1] = Array.isArray(place) ? place : [];
  const clip = { x, y, width, height, scale: 1 / (scale * density) };
  for (const quality of QUALITIES) {
    const shot = await channel.send('Page.captureScreenshot', {
      format: 'jpeg',
      quality,
      captureBeyondViewport: false,
      clip,
    });
    const data = textOf(isRecord(shot) ? shot.data : undefined);
    if (data !== '' && Buffer.byteLength(data, 'base64') <= REMOTE_BROWSER_IMAGE_MAX) return data;
  }
  return null;
}

/** A page that loads is waited for, and then what it draws; neither for long. */
async function waitForFrame(page: AgentPage): Promise<void> {
  const timeUp = new AbortController();
  const painted = loaded(page, timeUp.signal).then(() => page.tools.waitForPaint());
  try {
    const late = delay(PAINT_TIMEOUT_MS, undefined, { ref: false, signal: timeUp.signal });
    await Promise.race([painted.catch(() => {}), late]);
  } finally {
    timeUp.abort();
  }
}

async function loaded({ guest }: AgentPage, signal: AbortSignal): Promise<void> {
  if (!guest.state.loading) return;
  const settled = Promise.withResolvers<void>();
  const stopListening = guest.events.subscribe(() => {
    if (guest.closed || !guest.state.loading) settled.resolve();
  });
  signal.addEventListener('abort', () => settled.resolve());
  await settled.promise;
  stopListening();
}
