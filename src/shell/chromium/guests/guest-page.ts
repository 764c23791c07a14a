/** One page of the web, which the browser draws without a window of its own. */
import { Emitter } from '../../../shared/emitter.ts';
import type {
  DevToolsChannel,
  GuestPage,
  GuestPageEvent,
  GuestPageOptions,
  GuestPageState,
} from '../../guest-pages.ts';
import type { Rectangle, ShellWindow } from '../../shell.ts';
import type { PageAddresses } from '../addresses.ts';
import { ChromiumWindow } from '../chromium-window.ts';
import { loadError } from '../load-errors.ts';
import { PageLoader } from '../page-loading.ts';
import type { ProtocolSession } from '../protocol-connection.ts';
import type { GuestBrowser, OpenedPage } from './guest-browser.ts';
import { GuestFrames } from './guest-frames.ts';
import type { GuestGate } from './guest-gate.ts';
import { GuestNewsLine } from './guest-news.ts';
import { type GuestDialogs, GuestQuestions } from './guest-questions.ts';
import { GuestView } from './guest-view.ts';

export interface GuestPageParts {
  readonly browser: GuestBrowser;
  readonly opened: OpenedPage;
  readonly options: GuestPageOptions;
  readonly gate: GuestGate;
  readonly addresses: PageAddresses;
  readonly dialogs: GuestDialogs;
  /** The names of the application's own schemes that it may load. */
  readonly schemes: readonly string[];
}

const BLANK = 'about:blank';
const CLOSE_AGAIN_MS = 1000;
const EMPTY: GuestPageState = {
  url: BLANK,
  title: '',
  loading: false,
  canGoBack: false,
  canGoForward: false,
};

export class ChromiumGuestPage implements GuestPage {
  readonly id: number;
  readonly events = new Emitter<GuestPageEvent>();
  readonly #parts: GuestPageParts;
  readonly #session: ProtocolSession;
  readonly #frames: GuestFrames;
  readonly #loader: PageLoader;
  readonly #news = new GuestNewsLine(news => {
    if (news.type === 'title') this.#change({ title: news.title });
    else this.#view?.hearNews(news);
  });
  readonly #questions: GuestQuestions;
  /** What the shell itself has to say in the page's journal. */
  readonly #notes = new Emitter<string>();
  readonly #gone = Promise.withResolvers<void>();
  /** The browser outlives its pages, and would keep them for what they hear of it. */
  #stops: readonly (() => void)[] = [];
  #devtools: DevToolsChannel | undefined;
  #view: GuestView | undefined;
  #state = EMPTY;
  #closed = false;
  /** The address in whose place the page tells of a failure. */
  #failed: string | undefined;

  constructor(id: number, parts: GuestPageParts) {
    const { browser, opened, gate } = parts;
    this.id = id;
    this.#parts = parts;
    this.#session = opened.session;
    this.#loader = new PageLoader(opened.session);
    this.#questions = new GuestQuestions(
      opened.session,
      parts.dialogs,
      () => this.#view?.window,
      note => this.#notes.emit(note),
      url => parts.addresses.fromFrameAddress(url),
    );
    this.#frames = new GuestFrames(opened.session, session => this.#prepareFrame(session));
    browser.keep(opened.targetId, {
      gate,
      containsFrame: frame => this.#frames.contains(frame),
      mayOpen: (frame, address) => this.#mayGo(address, frame === opened.targetId),
    });
    this.#followPage();
  }

  get state(): GuestPageState {
    return this.#state;
  }

  get closed(): boolean {
    return this.#closed;
  }

  get devtools(): DevToolsChannel {
    if (!this.#devtools) throw new Error('the page has not begun');
    return this.#devtools;
  }

  /** Everything that has to be there before its first document. */
  async begin(): Promise<void> {
    const { browser, opened, options, addresses } = this.#parts;
    const channel = await browser.attach(opened.targetId);
    this.#devtools = {
      send: async (method, params) =>
        (await channel.sendRaw(method, params)) as Record<string, unknown>,
      on: listener => {
        const stops = [
          channel.events.subscribe(({ method, params }) =>
            listener(method, params as Record<string, unknown>),
          ),
          this.#notes.subscribe(text =>
            listener('Log.entryAdded', { entry: { source: 'other', level: 'warning', text } }),
          ),
        ];
        return () => {
          for (const stop of stops) stop();
        };
      },
    };
    await this.#session.send('Page.setLifecycleEventsEnabled', { enabled: true });
    // Also the pages that nobody looks at work as if they were in front.
    await this.#session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    await this.#resize(options.width, options.height);
    // Only a document makes the browser show the proxy who it is; all else then passes as well.
    await this.#loader.load(addresses.blankPage('guest'), async () => {});
    await this.#loader.load(BLANK, async () => {});
    await this.#session.send('Page.resetNavigationHistory');
    this.#state = EMPTY;
  }

  async load(url: string): Promise<void> {
    if (!this.#parts.options.mayNavigate(url, true)) throw loadError('net::ERR_BLOCKED_BY_CLIENT');
    const { addresses, schemes } = this.#parts;
    const own = schemes.includes(url.slice(0, url.indexOf(':')));
    await this.#loader.load(own ? addresses.toFrame(url) : url, async () => {});
  }

  back(): void {
    void this.#travel(-1);
  }

  forward(): void {
    void this.#travel(1);
  }

  reload(): void {
    this.#session.tell('Page.reload');
  }

  stop(): void {
    this.#session.tell('Page.stopLoading');
  }

  async picture(): Promise<Uint8Array> {
    const { data } = await this.#session.send('Page.captureScreenshot', {
      format: 'png',
      captureBeyondViewport: false,
      optimizeForSpeed: true,
    });
    return Buffer.from(data, 'base64');
  }

  attach(window: ShellWindow, bounds: Rectangle): void {
    if (this.#closed || window.closed || !(window instanceof ChromiumWindow)) return;
    if (this.#view?.window !== window) {
      this.park();
      const { opened, browser } = this.#parts;
      const { clipboard } = browser;
      const page = { id: this.id, session: opened.session, news: this.#news, clipboard };
      this.#view = new GuestView(window, page, () => this.park());
    }
    const view = this.#view;
    view.place(bounds);
    void this.#fill(window, bounds)
      .catch(() => {})
      .then(() => {
        if (view === this.#view) view.film();
      });
  }

  park(): void {
    this.#view?.close();
    this.#view = undefined;
    this.#questions.dismiss();
  }

  resize(width: number, height: number): void {
    this.#resize(width, height).catch(() => {});
  }

  async close(): Promise<void> {
    const { browser, opened } = this.#parts;
    const ask = () => browser.protocol.tell('Target.closeTarget', { targetId: opened.targetId });
    if (!this.#closed) ask();
    // A page that shows its next document just then forgets that it was to close.
    const again = setInterval(ask, CLOSE_AGAIN_MS);
    await this.#gone.promise;
    clearInterval(again);
  }

  /** Pixel by pixel, also where the window's page is zoomed. */
  async #fill(window: ChromiumWindow, { width, height }: Rectangle): Promise<void> {
    const pixels = Number(await window.devtools.evaluate('devicePixelRatio'));
    const zoom = pixels / this.#parts.browser.scale;
    await this.#resize(Math.round(width * zoom), Math.round(height * zoom));
  }

  async #resize(width: number, height: number): Promise<void> {
    const { browser, opened } = this.#parts;
    const { targetId } = opened;
    const { windowId } = await browser.protocol.send('Browser.getWindowForTarget', { targetId });
    await browser.protocol.send('Browser.setContentsSize', { windowId, width, height });
  }

  async #travel(steps: number): Promise<void> {
    // A page that is just closing has no history any more.
    const history = await this.#session.send('Page.getNavigationHistory').catch(() => undefined);
    const entry = history?.entries[history.currentIndex + steps];
    if (entry) this.#session.tell('Page.navigateToHistoryEntry', { entryId: entry.id });
  }

  #mayGo(address: string, mainFrame: boolean): boolean {
    const { addresses, options } = this.#parts;
    if (addresses.isBlankPage(address)) return true;
    return options.mayNavigate(addresses.fromFrameAddress(address), mainFrame);
  }

  #prepareFrame(session: ProtocolSession): void {
    const { options, addresses } = this.#parts;
    const ask = (url: string) => options.onNewWindow(addresses.fromFrameAddress(url));
    session.on('Page.windowOpen', ({ url }) => ask(url));
    session.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
      if (/^new/.test(disposition)) ask(url);
    });
    this.#news.install(session);
    this.#questions.offerFiles(session);
    if (options.style === undefined) return;
    session.tell('Page.addScriptToEvaluateOnNewDocument', {
      source: styleScript(options.style),
      runImmediately: true,
    });
  }

  #followPage(): void {
    const { browser, opened, addresses } = this.#parts;
    const { protocol } = browser;
    const { session, targetId } = opened;
    const isMain = ({ frameId }: { frameId: string }) => frameId === targetId;
    session.on('Page.frameStartedLoading', frame => {
      if (isMain(frame)) this.#change({ loading: true });
    });
    session.on('Page.frameStoppedLoading', frame => {
      if (isMain(frame)) this.#change({ loading: false });
    });
    session.on('Page.frameStartedNavigating', ({ url, navigationType, ...frame }) => {
      if (!isMain(frame) || /sameDocument/i.test(navigationType)) return;
      this.events.emit({ type: 'navigating', url: addresses.fromFrameAddress(url) });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== targetId) return;
      this.#failed = frame.unreachableUrl;
      this.#arrive(this.#failed ?? frame.url + (frame.urlFragment ?? ''));
    });
    session.on('Page.lifecycleEvent', ({ name, ...frame }) => {
      if (!isMain(frame) || name !== 'DOMContentLoaded' || this.#failed === undefined) return;
      void this.#tellFailure(this.#failed);
    });
    session.on('Page.navigatedWithinDocument', ({ url, ...frame }) => {
      if (isMain(frame)) this.#arrive(url);
    });
    this.#stops = [
      protocol.on('Target.targetInfoChanged', ({ targetInfo }) => {
        if (targetInfo.targetId !== targetId) return;
        // Without a title it is the address, and ours would mean nothing to anybody.
        const { title } = targetInfo;
        this.#change({ title: title.includes(addresses.frameDomain) ? '' : title });
        this.#readHistory();
      }),
      protocol.on('Target.targetCrashed', ({ targetId: id }) => {
        if (id === targetId) protocol.tell('Target.closeTarget', { targetId });
      }),
      protocol.on('Target.targetDestroyed', ({ targetId: id }) => {
        if (id === targetId) this.#onEnd();
      }),
      protocol.on('Inspector.detached', () => this.#onEnd()),
    ];
  }

  #arrive(address: string): void {
    this.#change({ url: this.#parts.addresses.fromFrameAddress(address) });
    this.#readHistory();
  }

  /** A page tells of its new document before the browser has noted that: both are reasons to look. */
  #readHistory(): void {
    this.#session.send('Page.getNavigationHistory').then(
      ({ currentIndex, entries }) => {
        // Where every page begins is nothing to go back to.
        const canGoBack = currentIndex > (entries[0]?.url === BLANK ? 1 : 0);
        this.#change({ canGoBack, canGoForward: currentIndex + 1 < entries.length });
      },
      () => {},
    );
  }

  /** The page of a failure names it. */
  async #tellFailure(address: string): Promise<void> {
    const text = await this.#session.evaluate('document.body.innerText').catch(() => '');
    const { errno: code } = loadError(String(text));
    this.events.emit({
      type: 'load-failed',
      code,
      url: this.#parts.addresses.fromFrameAddress(address),
    });
  }

  #change(part: Partial<GuestPageState>): void {
    const state = { ...this.#state, ...part };
    if (JSON.stringify(state) === JSON.stringify(this.#state) || this.#closed) return;
    this.#state = state;
    this.events.emit({ type: 'changed', state });
  }

  #onEnd(): void {
    if (this.#closed) return;
    this.park();
    this.#closed = true;
    for (const stop of this.#stops) stop();
    this.#loader.interrupt('the page has been closed');
    this.#gone.resolve();
    this.events.emit({ type: 'closed' });
  }
}

/** In a layer, so that the page's own rules go first. */
function styleScript(style: string): string {
  return `(() => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(${JSON.stringify(`@layer guest {${style}}`)});
    document.adoptedStyleSheets.push(sheet);
  })()`;
}
