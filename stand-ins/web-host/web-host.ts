/**
 * A host of the pages in a browser, for development and tests: it runs the real core for one user,
 * and answers on this computer only.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Core } from '../../src/main/core/core.ts';
import { createCore } from '../../src/main/core/create-core.ts';
import { version } from '../../src/main/desktop/application-build.ts';
import { writeFileAtomicSync } from '../../src/shared/node/atomic-write.ts';
import { tolerateMissing } from '../../src/shared/node/file-errors.ts';
import { sameSecret } from '../../src/shared/node/same-secret.ts';
import { isRecord } from '../../src/shared/unknown-values.ts';
import { type LoopbackServer, listenOnLoopback } from '../router/loopback-server.ts';
import { Consents } from './consents.ts';
import { hostPlatform } from './host-platform.ts';
import { PageLinks } from './page-links.ts';
import { type RouterAddresses, RouterSignIn } from './router-sign-in.ts';

export interface WebHostOptions {
  /** Keeps the user's data, and the port. */
  readonly folder: string;
  readonly port?: number;
  readonly router: RouterAddresses;
}

export class WebHost implements AsyncDisposable {
  readonly url: string;
  readonly port: number;
  readonly core: Core;
  readonly links: PageLinks;
  readonly consents: Consents;
  readonly router: RouterAddresses;
  readonly signIn: RouterSignIn;
  readonly server: LoopbackServer;
  readonly #sessionFile: string;
  readonly #tickets = new Set<string>();
  readonly #downloads = new Map<string, string>();

  static async open({ folder, port, router }: WebHostOptions): Promise<WebHost> {
    const server = await listenOnLoopback({ folder, ...(port !== undefined && { port }) });
    const consents = new Consents();
    const clicks = new Map<string, () => void>();
    const downloads = new Map<string, string>();
    const links: PageLinks = new PageLinks({
      core: () => core,
      version,
      onOpen() {
        for (const consent of consents.waiting()) {
          links.tell({ type: 'request', request: { kind: 'consent', ...consent } });
        }
      },
      onDecline: id => consents.decline(id),
      onNotificationClick: id => clicks.get(id)?.(),
    });
    const platform = hostPlatform(folder, {
      caller: () => links.caller,
      locale: () => links.locale,
      request: request => links.tell({ type: 'request', request }),
      emit: event => links.broadcast({ type: 'event', event }),
      focused: () => links.focused,
      ask: question =>
        consents.ask(question, asked =>
          links.tell({ type: 'request', request: { kind: 'consent', ...asked } }),
        ),
      onNotificationClick: (id, clicked) => clicks.set(id, clicked),
      offer(file) {
        const id = randomUUID();
        downloads.set(id, file);
        const name = file.slice(file.lastIndexOf('/') + 1);
        links.tell({ type: 'request', request: { kind: 'download', id, name } });
      },
    });
    const core = await createCore(platform);
    core.onLoaded();
    return new WebHost({ server, folder, core, links, consents, downloads, router });
  }

  private constructor(parts: {
    readonly server: LoopbackServer;
    readonly folder: string;
    readonly core: Core;
    readonly links: PageLinks;
    readonly consents: Consents;
    readonly downloads: Map<string, string>;
    readonly router: RouterAddresses;
  }) {
    const { server, folder } = parts;
    this.url = server.url;
    this.port = server.port;
    this.core = parts.core;
    this.links = parts.links;
    this.consents = parts.consents;
    this.router = parts.router;
    this.signIn = new RouterSignIn(parts.router);
    this.server = server;
    this.#sessionFile = join(folder, 'browser-session');
    this.#downloads = parts.downloads;
  }

  /** The user whose core it is; null while nobody is signed in. */
  async user(): Promise<string | null> {
    const state = await this.core.dispatch('auth.state', []);
    if (!isRecord(state) || state.kind !== 'signed-in' || !isRecord(state.user)) return null;
    return String(state.user.email);
  }

  /** The cookie of whoever has signed in through this host's pages. */
  admits(session: string | undefined): boolean {
    const kept = this.#keptSession();
    return session !== undefined && kept !== null && sameSecret(session, kept);
  }

  openSession(): string {
    const session = this.#keptSession() ?? randomBytes(24).toString('base64url');
    writeFileAtomicSync(this.#sessionFile, session);
    return session;
  }

  endSession(): void {
    rmSync(this.#sessionFile, { force: true });
  }

  issueTicket(): string {
    const ticket = randomBytes(24).toString('base64url');
    this.#tickets.add(ticket);
    return ticket;
  }

  /** Each opens one socket. */
  useTicket(ticket: string): boolean {
    return this.#tickets.delete(ticket);
  }

  download(id: string): string | undefined {
    return this.#downloads.get(id);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    this.consents.declineAll();
    this.links.drop();
    await this.core.shutdown();
    await this.server[Symbol.asyncDispose]();
  }

  #keptSession(): string | null {
    try {
      return readFileSync(this.#sessionFile, 'utf8');
    } catch (error) {
      return tolerateMissing(error);
    }
  }
}
