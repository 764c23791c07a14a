/** The page of one chat's agent, with the limits that everything done on it has. */
import { setTimeout as delay } from 'node:timers/promises';
import type { AgentTabState } from '../../../domain/browser/agent-tab.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { GuestPage } from '../../../shell/guest-pages.ts';
import type { Rectangle, ShellWindow } from '../../../shell/shell.ts';
import { log } from '../log/log.ts';
import {
  isTransientLoadError,
  LOAD_ABORTED,
  loadErrorCode,
  loadFailureText,
} from './load-failures.ts';
import { pictureOf } from './page-picture.ts';
import { PageTools } from './page-tools.ts';

const OPERATION_TIMEOUT_MS = 30_000;
const ALIVE_TIMEOUT_MS = 5000;
const RETRY_LOAD_MS = 700;

export interface AgentPageOptions {
  readonly chatId: string;
  readonly guest: GuestPage;
  /** Nobody in the page answers any more. */
  readonly onDead: (page: AgentPage) => Promise<void>;
}

export class AgentPage {
  readonly chatId: string;
  readonly guest: GuestPage;
  readonly tools: PageTools;
  /** Of the last use by the agent, or look by the user. */
  lastUsed = Date.now();
  readonly #onDead: AgentPageOptions['onDead'];
  /** A box of the page is open: it stands still until the user answers. */
  #isAsking = false;
  #window: ShellWindow | undefined;
  #failed: { readonly code: number; readonly url: string } | undefined;

  constructor({ chatId, guest, onDead }: AgentPageOptions) {
    this.chatId = chatId;
    this.guest = guest;
    this.tools = new PageTools(guest.devtools);
    this.#onDead = onDead;
    guest.devtools.on(method => {
      if (method === 'Page.javascriptDialogOpening') this.#isAsking = true;
      if (method === 'Page.javascriptDialogClosed') this.#isAsking = false;
    });
    guest.events.subscribe(event => {
      if (event.type === 'navigating') this.#failed = undefined;
      if (event.type === 'load-failed' && event.code !== LOAD_ABORTED) this.#failed = event;
    });
  }

  get url(): string {
    return this.guest.state.url;
  }

  get tab(): AgentTabState {
    return { chatId: this.chatId, ...this.guest.state };
  }

  /** The window in which the user has it before them. */
  get window(): ShellWindow | undefined {
    return this.#window;
  }

  show(window: ShellWindow, bounds: Rectangle): void {
    this.guest.attach(window, bounds);
    this.#window = window;
    this.lastUsed = Date.now();
  }

  park(): void {
    this.guest.park();
    this.#window = undefined;
  }

  /**
   * A page that is only slow stays, with its loading stopped; it goes when it has fallen silent.
   */
  async bounded<Result>(operation: Promise<Result>): Promise<Result> {
    const timeUp = new AbortController();
    try {
      return await Promise.race([
        operation,
        delay(OPERATION_TIMEOUT_MS, undefined, { ref: false, signal: timeUp.signal }).then(() => {
          this.#recover().catch(error => log(`browser: ${messageOf(error)}`));
          throw new Error('Browser operation timed out after 30 seconds');
        }),
      ]);
    } finally {
      timeUp.abort();
    }
  }

  /** What the agent reads of the page, after the reason why there is none. */
  async snapshot(): Promise<string> {
    let { url } = this;
    let outline = await this.bounded(this.tools.snapshot(url));
    if (url !== this.url) {
      // It went elsewhere meanwhile: that is no address of what was read.
      ({ url } = this);
      outline = await this.bounded(this.tools.snapshot(url));
    }
    const failed = this.#failed;
    return failed?.url === url ? `${loadFailureText(failed.code, url)}\n${outline}` : outline;
  }

  /** A PNG file as base64. */
  async picture(): Promise<string> {
    return this.bounded(pictureOf(this.guest));
  }

  /** A server that has only just started gets a second chance. `assertCurrent` ends it early. */
  async load(url: string, signal: AbortSignal, assertCurrent: () => void): Promise<void> {
    for (let isRetry = false; ; isRetry = true) {
      assertCurrent();
      try {
        await this.bounded(this.guest.load(url));
        return;
      } catch (error) {
        const code = loadErrorCode(error);
        if (code === LOAD_ABORTED) return;
        if (code === undefined) throw error;
        if (isRetry || !isTransientLoadError(code)) {
          throw new Error(loadFailureText(code, url), { cause: error });
        }
        await delay(RETRY_LOAD_MS, undefined, { signal });
      }
    }
  }

  async #recover(): Promise<void> {
    if (this.guest.closed || this.#isAsking) return;
    this.guest.stop();
    const isAlive = await Promise.race([
      this.tools.alive().then(
        () => true,
        () => false,
      ),
      delay(ALIVE_TIMEOUT_MS, false, { ref: false }),
    ]);
    if (!isAlive) await this.#onDead(this);
  }
}
