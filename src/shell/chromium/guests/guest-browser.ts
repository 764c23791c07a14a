/** A running browser for guest pages. It lets none of them go anywhere, or open more, by itself. */
import { BrowserProcess } from '../browser-process.ts';
import type { FailureReason, PausedRequest } from '../protocol.ts';
import type { ProtocolSession } from '../protocol-connection.ts';
import { type GuestLaunch, guestArguments } from './guest-arguments.ts';
import { GuestClipboard } from './guest-clipboard.ts';
import type { GuestGate } from './guest-gate.ts';

/** What the browser asks about one of its pages. */
export interface PageKeeper {
  readonly gate: GuestGate;
  containsFrame(frame: string): boolean;
  mayOpen(frame: string, address: string): boolean;
}

export interface OpenedPage {
  readonly targetId: string;
  /** Ours; what others do in theirs leaves it as it is. */
  readonly session: ProtocolSession;
}

const PAGES = [{ type: 'page' }];
/** Browsers write down what they keep while they end. */
const END_LIMIT_MS = 10_000;

export class GuestBrowser {
  readonly protocol: ProtocolSession;
  /** Settles when the browser is gone, for whatever reason. */
  readonly ended: Promise<Error>;
  readonly clipboard = new GuestClipboard(() => this.#openHelper());
  /** How many pixels of the screen make one of its pages. */
  readonly scale: number;
  readonly #process: BrowserProcess;
  /** Those of all pages; whoever opens one may come before or after its session. */
  readonly #sessions = new Map<string, PromiseWithResolvers<ProtocolSession>>();
  readonly #own = new Set<string>();
  readonly #keepers = new Map<string, PageKeeper>();
  readonly #gates = new Map<string, GuestGate>();
  #opening: Promise<unknown> = Promise.resolve();
  #running = true;

  constructor(program: string, launch: GuestLaunch) {
    this.#process = new BrowserProcess(program, guestArguments(launch));
    this.protocol = this.#process.connection.browser;
    this.scale = launch.scale;
    this.ended = this.#process.ended;
    void this.ended.then(error => {
      this.#running = false;
      for (const session of this.#sessions.values()) session.reject(error);
    });
    this.#followPages();
    this.#guardRequests();
  }

  get running(): boolean {
    return this.#running;
  }

  /** Shows a proxy's secret to the proxy that asks for it. */
  trust(proxy: string, gate: GuestGate): void {
    this.#gates.set(proxy, gate);
  }

  /** An empty page that stands still until it is told to run. */
  async openPage(browserContextId?: string): Promise<OpenedPage> {
    const page = { url: 'about:blank', newWindow: true, browserContextId };
    const created = this.protocol.send('Target.createTarget', page);
    const known = created.then(({ targetId }) => this.#own.add(targetId));
    this.#opening = Promise.allSettled([this.#opening, known]);
    const { targetId } = await created;
    return { targetId, session: await this.#sessionOf(targetId).promise };
  }

  async #openHelper(): Promise<ProtocolSession> {
    const { session } = await this.openPage();
    await session.send('Runtime.runIfWaitingForDebugger');
    return session;
  }

  /** One more session with a page. */
  async attach(targetId: string): Promise<ProtocolSession> {
    const page = { targetId, flatten: true } as const;
    const { sessionId } = await this.protocol.send('Target.attachToTarget', page);
    return this.protocol.attached(sessionId);
  }

  keep(targetId: string, keeper: PageKeeper): void {
    this.#keepers.set(targetId, keeper);
  }

  async end(): Promise<void> {
    const limit = AbortSignal.timeout(END_LIMIT_MS);
    const late = new Promise(resolve => limit.addEventListener('abort', resolve));
    this.protocol.tell('Browser.close');
    await Promise.race([this.ended, late]);
    await this.#process.end();
  }

  #followPages(): void {
    this.protocol.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
      const session = this.protocol.attached(sessionId);
      // Only the first holds the page; we ask for the others.
      this.#sessionOf(targetId).resolve(session);
      void this.#opening.then(() => {
        if (this.#own.has(targetId)) return;
        // The page that opened it stands still until it is let go.
        session.tell('Runtime.runIfWaitingForDebugger');
        this.protocol.tell('Target.closeTarget', { targetId });
      });
    });
    this.protocol.on('Target.targetDestroyed', ({ targetId }) => {
      this.#sessions.get(targetId)?.reject(new Error('the page has gone before it began'));
      this.#sessions.delete(targetId);
      this.#own.delete(targetId);
      this.#keepers.delete(targetId);
    });
    this.protocol.tell('Target.setDiscoverTargets', { discover: true, filter: PAGES });
    this.protocol.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: PAGES,
    });
  }

  #sessionOf(targetId: string): PromiseWithResolvers<ProtocolSession> {
    const session = this.#sessions.get(targetId) ?? Promise.withResolvers<ProtocolSession>();
    this.#sessions.set(targetId, session);
    return session;
  }

  #guardRequests(): void {
    this.protocol.on('Fetch.requestPaused', request => this.#decide(request));
    this.protocol.on('Fetch.authRequired', ({ requestId, authChallenge: { source, origin } }) => {
      const gate = source === 'Proxy' ? this.#gates.get(origin) : undefined;
      this.protocol.tell('Fetch.continueWithAuth', {
        requestId,
        authChallengeResponse: gate
          ? { response: 'ProvideCredentials', ...gate.credentials }
          : { response: 'CancelAuth' },
      });
    });
    this.protocol.tell('Fetch.enable', {
      handleAuthRequests: true,
      patterns: [{ urlPattern: '*', resourceType: 'Document' }],
    });
  }

  #decide({ requestId, request, frameId, ...outcome }: PausedRequest): void {
    const { url } = request;
    const keeper =
      this.#keepers.get(frameId) ??
      this.#keepers.values().find(page => page.containsFrame(frameId));
    if (outcome.responseStatusCode !== undefined) {
      this.protocol.tell('Fetch.continueRequest', { requestId });
    } else if (outcome.responseErrorReason !== undefined) {
      const cause = keeper?.gate.failureOf(url);
      if (cause) this.#refuse(requestId, cause);
      else this.protocol.tell('Fetch.continueRequest', { requestId });
    } else if (this.#mayOpen(keeper, frameId, url)) {
      this.protocol.tell('Fetch.continueRequest', { requestId, interceptResponse: true });
    } else {
      // An aborted request leaves the page where it is.
      this.#refuse(requestId, 'Aborted');
    }
  }

  /** Frames that nobody knows yet go only where every page may. */
  #mayOpen(keeper: PageKeeper | undefined, frame: string, address: string): boolean {
    if (keeper) return keeper.mayOpen(frame, address);
    const isPage = this.#sessions.has(frame);
    return !isPage && this.#keepers.values().every(page => page.mayOpen(frame, address));
  }

  #refuse(requestId: string, errorReason: FailureReason): void {
    this.protocol.tell('Fetch.failRequest', { requestId, errorReason });
  }
}
