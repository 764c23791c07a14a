/** The user's own pages of the web. Each belongs to the window that opened it, and goes with it. */
import { isGuestAddress, mayGuestNavigate } from '../../domain/browser/guest-addresses.ts';
import { IPC } from '../../shared/ipc.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import type { TabBounds, WebTabAction, WebTabEvent } from '../../shared/web-tabs.ts';
import type { GuestPage, GuestPageEvent, GuestPartition } from '../../shell/guest-pages.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { PAGE_SCROLLBAR_STYLE } from '../services/agent-browser/page-scrollbars.ts';
import { log } from '../services/log/log.ts';

/** What a page is laid out in before it is first shown. */
const UNSEEN_SIZE = { width: 1280, height: 800 };

export interface WebTabsOptions {
  /** Made when the first page opens. */
  readonly partition: () => GuestPartition;
}

interface Tab {
  /** Its owner. */
  readonly window: ShellWindow;
  readonly page: GuestPage;
}

export class WebTabs {
  readonly #options: WebTabsOptions;
  readonly #tabs = new Map<number, Tab>();
  readonly #followed = new WeakSet<ShellWindow>();
  #partition: GuestPartition | undefined;

  constructor(options: WebTabsOptions) {
    this.#options = options;
  }

  async open(window: ShellWindow, url: string): Promise<number> {
    assertOpens(url);
    this.#partition ??= this.#options.partition();
    const page = await this.#partition.openPage({
      ...UNSEEN_SIZE,
      mayNavigate: mayGuestNavigate,
      onNewWindow(link) {
        if (!/^https?:\/\//i.test(link) || window.closed) return;
        window.send(IPC.portEvent, { port: 'browser', url: link });
      },
      style: PAGE_SCROLLBAR_STYLE,
    });
    // It may have gone while its page was made.
    if (window.closed) {
      await page.close();
      throw new Error('window-closed');
    }
    this.#tabs.set(page.id, { window, page });
    page.events.subscribe(event => this.#tell(window, page.id, event));
    this.#follow(window);
    load(page, url);
    return page.id;
  }

  attach(window: ShellWindow, id: number | null, bounds: TabBounds | null): void {
    for (const page of this.#pagesOf(window)) {
      if (page.id === id && bounds) page.attach(window, bounds);
      else page.park();
    }
  }

  /** A page that has gone meanwhile needs nothing done. */
  async act(window: ShellWindow, id: number, action: WebTabAction): Promise<void> {
    const page = this.pageOf(window, id);
    if (!page) return;
    if (action.kind === 'navigate') {
      assertOpens(action.url);
      load(page, action.url);
    } else await page[action.kind]();
  }

  /** Nothing for a page of another window. */
  pageOf(window: ShellWindow | undefined, id: number): GuestPage | undefined {
    const tab = this.#tabs.get(id);
    return tab?.window === window ? tab?.page : undefined;
  }

  #pagesOf(window: ShellWindow): readonly GuestPage[] {
    return [...this.#tabs.values()].filter(tab => tab.window === window).map(({ page }) => page);
  }

  #follow(window: ShellWindow): void {
    if (this.#followed.has(window)) return;
    this.#followed.add(window);
    window.events.subscribe(({ type }) => {
      if (type !== 'closed' && type !== 'page-gone') return;
      for (const page of this.#pagesOf(window)) page.close().catch(failed);
    });
  }

  #tell(window: ShellWindow, id: number, event: GuestPageEvent): void {
    if (event.type === 'closed') this.#tabs.delete(id);
    if (window.closed) return;
    const told: WebTabEvent | undefined =
      event.type === 'changed'
        ? { type: 'updated', id, tab: event.state }
        : event.type === 'closed'
          ? { type: 'closed', id }
          : undefined;
    if (told) window.send(IPC.webTabEvent, told);
  }
}

function assertOpens(url: string): void {
  if (isGuestAddress(url)) return;
  throw new Error('Only web addresses (http, https) and previews open here');
}

/** What can't be loaded, the page shows itself. */
function load(page: GuestPage, url: string): void {
  page.load(url).catch(failed);
}

function failed(error: unknown): void {
  log(`web tab: ${messageOf(error)}`);
}
