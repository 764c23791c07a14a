/**
 * The browser of this computer's agents: one page for each chat, on which the agent's tools work one
 * after another while the user may watch and take part.
 */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import type {
  AgentTabAction,
  AgentTabEvent,
  AgentTabState,
} from '../../../domain/browser/agent-tab.ts';
import { isWebAddress } from '../../../domain/browser/guest-addresses.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { TabBounds } from '../../../shared/web-tabs.ts';
import type { BrowsingShell, GuestPage } from '../../../shell/guest-pages.ts';
import type { ShellWindow } from '../../../shell/shell.ts';
import { log } from '../log/log.ts';
import type { Previews } from '../previews/previews.ts';
import type { AgentPage } from './agent-page.ts';
import { AnnotationReads } from './annotation-reads.ts';
import type { BrowsingTask } from './browser-task.ts';
import { CANCELLED, ChatPages } from './chat-pages.ts';
import { FramedTabs } from './framed-tabs.ts';
import { registerBrowserTools } from './tools/register-browser-tools.ts';
import type { BrowserToolServices, ToolRun } from './tools/tool-services.ts';

/** A smaller place shows no page that anybody could read. */
const SHOWN_SIZE_MIN = 20;

export interface AgentBrowserOptions {
  readonly guestPartition: BrowsingShell['guestPartition'];
  readonly previews: Pick<Previews, 'owns' | 'open' | 'handle'>;
  /** Where the page finds an address of the application's own that it was sent to. */
  readonly frameAddress: (url: string) => string;
  /** The task whose agent makes a call; fails for one that has no browser. */
  readonly task: (toolSession: string, signal: AbortSignal) => Promise<BrowsingTask>;
  /** A page that the user has opened in the window whose call is running. */
  readonly tab: (id: number) => GuestPage | undefined;
  /** Brings a page before the user. */
  readonly show: (chatId: string, url: string) => void;
  readonly emit: (event: AgentTabEvent) => void;
}

export class AgentBrowser {
  readonly pages: ChatPages;
  /** For windows of other computers. */
  readonly framed: FramedTabs;
  readonly annotation: AnnotationReads;
  readonly #options: AgentBrowserOptions;
  readonly #toolCalls = new SerialQueue();
  readonly #followed = new WeakSet<ShellWindow>();
  /** Moves when the browser closes: calls that began before are over. */
  #revision = 0;

  constructor(options: AgentBrowserOptions) {
    this.#options = options;
    this.pages = new ChatPages({
      guestPartition: options.guestPartition,
      previews: request => options.previews.handle(request),
      emit: options.emit,
    });
    const page = (chatId: string) => this.pages.of(chatId);
    this.framed = new FramedTabs({ page, go: (chatId, action) => this.go(chatId, action) });
    this.annotation = new AnnotationReads({
      previews: options.previews,
      agentPage: page,
      tab: options.tab,
    });
  }

  /** Gives an engine's session its tools. */
  register(mcp: McpServer, toolSession: string): void {
    const { previews, show, frameAddress } = this.#options;
    const services: BrowserToolServices = {
      run: (signal, action) => this.#run(toolSession, signal, action),
      previews,
      show,
      frameAddress,
    };
    registerBrowserTools(mcp, services);
  }

  state(chatId: string): AgentTabState | null {
    return this.pages.of(chatId)?.tab ?? null;
  }

  async frame(chatId: string): Promise<string | null> {
    const page = this.pages.of(chatId);
    return page ? `data:image/png;base64,${await page.picture()}` : null;
  }

  /** Shows one page at most in the window, and parks all others that it has shown. */
  attach(window: ShellWindow, chatId: string | null, bounds: TabBounds | null): void {
    this.#follow(window);
    const place = bounds && placeOf(bounds);
    for (const page of this.pages.all) {
      if (place && page.chatId === chatId) page.show(window, place);
      else if (page.window === window) page.park();
    }
  }

  async go(chatId: string, action: AgentTabAction): Promise<void> {
    const page = this.pages.of(chatId);
    if (!page) return;
    switch (action.kind) {
      case 'navigate':
        this.#navigate(page, action.url);
        break;
      case 'close':
        await this.pages.close(chatId, { wipe: false });
        break;
      default:
        page.guest[action.kind]();
    }
  }

  /** The chat is gone, or put away. */
  async closePage(chatId: string): Promise<void> {
    await this.pages.close(chatId, { wipe: true });
  }

  /** Ends every call, and forgets all that pages have stored. */
  async close(): Promise<void> {
    this.#revision += 1;
    await this.pages.closeAll();
  }

  /** A page outlives the window in which it was shown. */
  #follow(window: ShellWindow): void {
    if (this.#followed.has(window)) return;
    this.#followed.add(window);
    window.events.subscribe(({ type }) => {
      if (type === 'closed' || type === 'page-gone') this.attach(window, null, null);
    });
  }

  /** Doesn't wait: the page itself shows what can't be loaded. */
  #navigate(page: AgentPage, url: string): void {
    if (!isWebAddress(url) && !this.#options.previews.owns(url)) {
      throw new Error('Only web addresses (http, https) open in the agent tab');
    }
    page.guest.load(url).catch(error => {
      log(`agent tab of ${page.chatId}: ${messageOf(error)}`);
    });
  }

  /** One call of a chat after another; whatever goes wrong is for the agent to read. */
  async #run(toolSession: string, signal: AbortSignal, action: ToolRun): Promise<CallToolResult> {
    const revision = this.#revision;
    try {
      const task = await this.#options.task(toolSession, signal);
      const checked = withCheck(task, () => {
        if (this.#revision !== revision) throw new Error(CANCELLED);
      });
      return await this.#toolCalls.run(task.chatId, () => this.#runNow(checked, signal, action));
    } catch (error) {
      return { content: [{ type: 'text', text: messageOf(error) }], isError: true };
    }
  }

  async #runNow(task: BrowsingTask, signal: AbortSignal, action: ToolRun): Promise<CallToolResult> {
    const page = await this.pages.forTask(task);
    const stop = () => {
      if (this.pages.of(task.chatId) === page) page.guest.stop();
    };
    signal.addEventListener('abort', stop);
    try {
      const result = await action(task, page, () => {
        task.assertCurrent();
        if (this.pages.of(task.chatId) !== page) throw new Error(CANCELLED);
      });
      task.assertCurrent();
      return result;
    } finally {
      signal.removeEventListener('abort', stop);
    }
  }
}

function withCheck(task: BrowsingTask, check: () => void): BrowsingTask {
  return {
    chatId: task.chatId,
    get settings() {
      return task.settings;
    },
    proxy: task.proxy,
    assertCurrent() {
      task.assertCurrent();
      check();
    },
    approve: (...action) => task.approve(...action),
    resolveFile: file => task.resolveFile(file),
    serverOrigins: () => task.serverOrigins(),
  };
}

/** Null for a place that is too small to show anything. */
function placeOf({ x, y, width, height }: TabBounds): TabBounds | null {
  const place = {
    x: Math.max(0, Math.round(x)),
    y: Math.max(0, Math.round(y)),
    width: Math.round(width),
    height: Math.round(height),
  };
  return Math.min(place.width, place.height) < SHOWN_SIZE_MIN ? null : place;
}
