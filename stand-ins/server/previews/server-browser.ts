/** One browser of a server, without a window: it shows itself in pictures, and does what it is told. */
import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import type { BrowserContext, Dialog, Page } from 'playwright-core';
import {
  isRemoteBrowserUrl,
  REMOTE_BROWSER_HEIGHT_MAX,
  REMOTE_BROWSER_IMAGE_MAX,
  REMOTE_BROWSER_WIDTH_MAX,
} from '../../../src/domain/browser/remote-browser.ts';
import type {
  RemoteBrowserDeed,
  RemoteBrowserView,
} from '../../../src/domain/browser/remote-browser-schema.ts';
import { Refusal } from '../answer.ts';

const VIEWPORT = { width: REMOTE_BROWSER_WIDTH_MAX, height: REMOTE_BROWSER_HEIGHT_MAX };
const QUALITIES = [80, 50, 20];
const TITLE_MAX = 300;
const MESSAGE_MAX = 2000;
const TABS_MAX = 32;

export class ServerBrowser {
  readonly scope: string;
  readonly #folder: string;
  readonly #tabs = new Map<string, Page>();
  #instanceId = newInstance();
  #revision = 0;
  #context: BrowserContext | null = null;
  #active: string | null = null;
  #dialog: Dialog | null = null;
  /** While a page asks something, nobody can take a picture of it. */
  #picture = '';
  #dialogOpened = Promise.withResolvers<void>();

  constructor(scope: string, folder: string) {
    this.scope = scope;
    this.#folder = folder;
  }

  async view(): Promise<RemoteBrowserView> {
    const { scope } = this;
    const identity = { scope, instanceId: this.#instanceId, revision: this.#revision };
    const page = this.#page;
    if (!page) return { ...CLOSED, ...identity };
    if (!this.#dialog) this.#picture = await pictureOf(page);
    const tabs = await Promise.all(
      [...this.#tabs].map(async ([id, tab]) => ({
        id,
        url: shownUrl(tab),
        title: await titleOf(tab),
      })),
    );
    const { back, forward } = this.#dialog ? NO_HISTORY : await historyOf(page);
    return {
      ...identity,
      status: 'ready',
      url: shownUrl(page),
      title: tabs.find(({ id }) => id === this.#active)?.title ?? '',
      viewport: VIEWPORT,
      image: { mime: 'image/jpeg', data: this.#picture },
      tabs,
      activeTabId: this.#active,
      canGoBack: back,
      canGoForward: forward,
      dialog: this.#dialog && {
        type: this.#dialog.type() as 'alert',
        message: this.#dialog.message().slice(0, MESSAGE_MAX),
      },
    };
  }

  /** Only for whoever has seen its present state. */
  async act(instanceId: string, revision: number, deed: RemoteBrowserDeed): Promise<void> {
    if (instanceId !== this.#instanceId || revision !== this.#revision) {
      throw new Refusal(409, 'remote-browser-stale-view');
    }
    this.#revision += 1;
    // What opens a dialog ends only when that is answered.
    await Promise.race([this.#do(deed), this.#dialogOpened.promise]);
  }

  async inspect(x: number, y: number, light: boolean): Promise<unknown> {
    return (await this.#page?.evaluate(`(${describe})(${x}, ${y}, ${light})`)) ?? null;
  }

  async close(): Promise<void> {
    const context = this.#context;
    this.#context = null;
    this.#tabs.clear();
    this.#active = null;
    this.#dialog = null;
    this.#instanceId = newInstance();
    await context?.close();
  }

  get #page(): Page | undefined {
    return this.#tabs.get(this.#active ?? '');
  }

  async #do(deed: RemoteBrowserDeed): Promise<void> {
    if (deed.kind === 'close') return this.close();
    if (deed.kind === 'openTab' || deed.kind === 'navigate') {
      const page = deed.kind === 'navigate' ? await this.#opened() : await this.#newTab();
      // A page that can't be reached is shown as such.
      if (deed.url !== undefined) await page.goto(deed.url).catch(() => {});
      return;
    }
    const page = this.#page;
    if (!page) throw new Refusal(409, 'remote-browser-closed');
    switch (deed.kind) {
      case 'back':
        await page.goBack();
        return;
      case 'forward':
        await page.goForward();
        return;
      case 'reload':
        await page.reload();
        return;
      case 'click': {
        const { x, y, button = 'left', double } = deed;
        return page.mouse.click(x, y, { button, clickCount: double ? 2 : 1 });
      }
      case 'scroll':
        return page.mouse.wheel(0, deed.deltaY);
      case 'key':
        return page.keyboard.press(deed.key);
      case 'type':
        return page.keyboard.insertText(deed.text);
      case 'selectTab':
        if (this.#tabs.has(deed.id)) this.#active = deed.id;
        return;
      case 'closeTab':
        return this.#tabs.get(deed.id)?.close();
      case 'handleDialog': {
        const dialog = this.#dialog;
        this.#dialog = null;
        this.#dialogOpened = Promise.withResolvers();
        await (deed.accept ? dialog?.accept(deed.text) : dialog?.dismiss());
      }
    }
  }

  async #opened(): Promise<Page> {
    return this.#page ?? this.#newTab();
  }

  async #newTab(): Promise<Page> {
    if (this.#tabs.size >= TABS_MAX) throw new Refusal(409, 'remote-browser-capacity');
    if (this.#context) return this.#context.newPage();
    // Loaded only for those who look.
    const { chromium } = await import('playwright-core');
    const context = await chromium.launchPersistentContext(this.#folder, {
      executablePath: browserProgram(),
      chromiumSandbox: process.getuid?.() !== 0,
      viewport: VIEWPORT,
    });
    this.#context = context;
    context.on('page', page => this.#take(page));
    for (const page of context.pages()) this.#take(page);
    return this.#page ?? context.newPage();
  }

  #take(page: Page): void {
    const free = Array.from({ length: TABS_MAX }, (_, id) => String(id));
    const id = free.find(name => !this.#tabs.has(name)) ?? '0';
    this.#tabs.set(id, page);
    this.#active = id;
    this.#revision += 1;
    page.on('framenavigated', frame => {
      if (frame === page.mainFrame()) this.#revision += 1;
    });
    page.on('close', () => {
      if (this.#tabs.get(id) !== page) return;
      this.#tabs.delete(id);
      this.#revision += 1;
      if (this.#active === id) this.#active = [...this.#tabs.keys()].at(-1) ?? null;
    });
    page.on('dialog', dialog => {
      this.#dialog = dialog;
      this.#revision += 1;
      this.#dialogOpened.resolve();
    });
  }
}

const NO_HISTORY = { back: false, forward: false };

const CLOSED = {
  status: 'closed',
  url: '',
  title: '',
  viewport: VIEWPORT,
  image: null,
  tabs: [] as RemoteBrowserView['tabs'],
  activeTabId: null,
  canGoBack: false,
  canGoForward: false,
  dialog: null,
} satisfies Partial<RemoteBrowserView>;

/** Runs in the page. */
function describe(x: number, y: number, light: boolean) {
  const element = document.elementFromPoint(x, y);
  if (!element) return null;
  const tag = element.localName;
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    tag,
    selector: element.id ? `#${element.id}` : tag,
    text: light ? '' : (element.textContent ?? '').trim(),
    html: light ? '' : element.outerHTML,
    styles: {},
    rect: { x: left, y: top, width, height },
  };
}

function browserProgram(): string {
  const names = [process.env.TARN_BROWSER ?? 'chromium', 'google-chrome', 'chromium-browser'];
  const folders = (process.env.PATH ?? '').split(':').filter(isAbsolute);
  const places = names.flatMap(name =>
    isAbsolute(name) ? [name] : folders.map(folder => join(folder, name)),
  );
  const program = places.find(place => existsSync(place));
  if (program) return program;
  throw new Error('The browser of a stand-in server needs Chromium or Google Chrome');
}

function newInstance(): string {
  return randomBytes(16).toString('hex');
}

async function pictureOf(page: Page): Promise<string> {
  for (const quality of QUALITIES) {
    const bytes = await page.screenshot({ type: 'jpeg', quality });
    if (bytes.length <= REMOTE_BROWSER_IMAGE_MAX) return bytes.toString('base64');
  }
  throw new Refusal(409, 'remote-browser-capacity');
}

async function titleOf(page: Page): Promise<string> {
  // It says nothing while it loads, or while it asks something.
  return Promise.race([
    page.title().then(
      title => title.slice(0, TITLE_MAX),
      () => '',
    ),
    new Promise<string>(resolve => setTimeout(resolve, 200, '')),
  ]);
}

async function historyOf(page: Page) {
  const session = await page.context().newCDPSession(page);
  const { currentIndex, entries } = await session.send('Page.getNavigationHistory');
  await session.detach();
  return { back: currentIndex > 0, forward: currentIndex < entries.length - 1 };
}

function shownUrl(page: Page): string {
  const url = page.url();
  return isRemoteBrowserUrl(url) ? url : '';
}
