/** A running browser that shows our windows, from its start to its end. */
import { spawn } from 'node:child_process';
import { type BrowserLaunch, browserArguments, windowArguments } from './browser-arguments.ts';
import { BrowserProcess } from './browser-process.ts';
import type { TargetInfo } from './protocol.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** One page of the browser, in a window of its own. */
export interface BrowserPage {
  readonly targetId: string;
  readonly session: ProtocolSession;
}

const PAGES = [{ type: 'page' }];

export class Browser {
  readonly protocol: ProtocolSession;
  readonly firstPage: Promise<BrowserPage>;
  /** Settles when the browser is gone, for whatever reason. */
  readonly ended: Promise<void>;
  readonly #program: string;
  readonly #launch: BrowserLaunch;
  readonly #process: BrowserProcess;
  readonly #pages = new Set<string>();
  #running = true;
  /** The pages that we have asked for, by the addresses that they open with. */
  readonly #expected = new Map<string, PromiseWithResolvers<BrowserPage>>();

  /** It opens with a first window, as browsers do; whoever expects its page gets it. */
  constructor(program: string, launch: BrowserLaunch, firstPage: string) {
    this.#program = program;
    this.#launch = launch;
    this.#process = new BrowserProcess(program, browserArguments(launch, firstPage));
    this.protocol = this.#process.connection.browser;
    this.firstPage = this.#expect(firstPage);
    this.ended = this.#process.ended.then(reason => this.#onEnd(reason));
    this.#followPages();
  }

  get running(): boolean {
    return this.#running;
  }

  /** The one whose windows are shown. What was started may be a script that stays around it. */
  async processes(): Promise<readonly number[]> {
    if (!this.#running) return [];
    const { processInfo } = await this.protocol.send('SystemInfo.getProcessInfo');
    return processInfo.filter(({ type }) => type === 'browser').map(({ id }) => id);
  }

  /** Whether this is a page of its own, and not a frame in one. */
  isPage(targetId: string): boolean {
    return this.#pages.has(targetId);
  }

  /** Opens one more window; the address must be one that no other window was opened with. */
  async openPage(address: string): Promise<BrowserPage> {
    const page = this.#expect(address);
    if (this.#launch.unseen) {
      await this.protocol.send('Target.createTarget', { url: address, newWindow: true });
    } else {
      // A second start hands its window to the browser that runs, and ends.
      spawn(this.#program, windowArguments(this.#launch, address), {
        stdio: 'ignore',
      }).on('error', error => this.#expected.get(address)?.reject(error));
    }
    return page;
  }

  /** An empty page without a window, in a process of its own. */
  async openHiddenPage(): Promise<BrowserPage> {
    const { targetId } = await this.protocol.send('Target.createTarget', {
      url: 'about:blank',
      hidden: true,
    });
    const { sessionId } = await this.protocol.send('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    return { targetId, session: this.#process.connection.session(sessionId) };
  }

  closePage({ targetId }: BrowserPage): void {
    this.protocol.tell('Target.closeTarget', { targetId });
  }

  async end(): Promise<void> {
    await this.#process.end();
  }

  #followPages(): void {
    this.protocol.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if (targetInfo.type === 'page')
        this.#welcome(targetInfo, this.#process.connection.session(sessionId));
    });
    this.protocol.tell('Target.setDiscoverTargets', { discover: true, filter: PAGES });
    this.protocol.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: PAGES,
    });
  }

  /** Pages that nobody here has asked for go at once. */
  #welcome({ targetId, url }: TargetInfo, session: ProtocolSession): void {
    const page = { targetId, session };
    this.#pages.add(targetId);
    const expected = this.#expected.get(url);
    this.#expected.delete(url);
    if (expected) {
      expected.resolve(page);
      return;
    }
    // The page that opened it stands still until it is let go.
    session.tell('Runtime.runIfWaitingForDebugger');
    this.closePage(page);
  }

  #expect(address: string): Promise<BrowserPage> {
    const page = Promise.withResolvers<BrowserPage>();
    // Whoever waits hears of a failure; while nobody does, it is none.
    page.promise.catch(() => {});
    this.#expected.set(address, page);
    return page.promise;
  }

  #onEnd(error: Error): void {
    this.#running = false;
    for (const page of this.#expected.values()) page.reject(error);
  }
}
