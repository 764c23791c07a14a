/** The open pages: each has a socket, over which it calls the core and hears its events. */
import { AsyncLocalStorage } from 'node:async_hooks';
import { randomBytes } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { VerdalError } from '../../src/domain/ports/port-errors.ts';
import type { Core } from '../../src/main/core/core.ts';
import { isRecord, messageOf } from '../../src/shared/unknown-values.ts';
import { decodePortJson, encodePortJson } from '../../src/shared/web-host/port-json.ts';
import type { HostFrame } from '../../src/shared/web-host/web-host-protocol.ts';

const MESSAGE_MAX = 64 * 1024 * 1024;
const CALLS_MAX = 64;

interface PageLink {
  readonly id: string;
  /** Opens the host's files to this page while it is connected. */
  readonly token: string;
  visible: boolean;
}

interface OpenLink extends PageLink {
  readonly socket: WebSocket;
  calls: number;
}

export interface PageLinksOptions {
  readonly core: () => Core;
  readonly version: string;
  /** Said to a page once it is greeted. */
  readonly onOpen: (link: PageLink) => void;
  readonly onDecline: (id: string) => void;
  readonly onNotificationClick: (id: string) => void;
}

export class PageLinks {
  readonly #options: PageLinksOptions;
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: MESSAGE_MAX });
  readonly #links = new Map<string, OpenLink>();
  readonly #callers = new AsyncLocalStorage<string>();
  #lastId = 0;
  #locale: string | undefined;

  constructor(options: PageLinksOptions) {
    this.#options = options;
  }

  get caller(): string | undefined {
    const id = this.#callers.getStore();
    return id !== undefined && this.#links.has(id) ? id : undefined;
  }

  /** Of the page that came last. */
  get locale(): string | undefined {
    return this.#locale;
  }

  get focused(): boolean {
    return this.#links.values().some(link => link.visible);
  }

  hasToken(token: string): boolean {
    return this.#links.values().some(link => link.token === token);
  }

  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    this.#locale = request.headers['accept-language']?.split(',')[0] ?? this.#locale;
    this.#server.handleUpgrade(request, socket, head, opened => this.#open(opened));
  }

  /** To every page. */
  broadcast(frame: HostFrame): void {
    if (this.#links.size === 0) return;
    const text = encodePortJson(frame);
    for (const { socket } of this.#links.values()) socket.send(text);
  }

  /** To the page whose call is running, else to the one that the user looks at. */
  tell(frame: HostFrame): void {
    const links = [...this.#links.values()];
    const caller = this.#callers.getStore();
    const link =
      links.find(({ id }) => id === caller) ?? links.find(({ visible }) => visible) ?? links.at(-1);
    link?.socket.send(encodePortJson(frame));
  }

  /** Runs a call that came another way as one of that page's. */
  runFor<Value>(token: string, call: () => Value): Value {
    const link = this.#links.values().find(open => open.token === token);
    return this.#callers.run(link?.id ?? '', call);
  }

  /** Cuts every connection, as a network would. */
  drop(): void {
    for (const { socket } of this.#links.values()) socket.terminate();
  }

  #open(socket: WebSocket): void {
    const id = String(++this.#lastId);
    const token = randomBytes(24).toString('base64url');
    const link: OpenLink = { id, token, socket, visible: false, calls: 0 };
    this.#links.set(id, link);
    socket.on('error', () => {});
    socket.on('close', () => {
      this.#links.delete(id);
      this.#options.core().callerGone(id);
    });
    socket.on('message', (data, isBinary) => {
      const frame = isBinary ? null : frameIn(String(data));
      if (frame) this.#take(link, frame);
      else socket.close(1002, 'malformed frame');
    });
    const features = ['visibility', 'atomic-chat-start'];
    const { version } = this.#options;
    socket.send(encodePortJson({ type: 'hello', session: token, version, features }));
    this.#options.onOpen(link);
  }

  #take(link: OpenLink, frame: Readonly<Record<string, unknown>>): void {
    const { onDecline, onNotificationClick, core } = this.#options;
    switch (frame.type) {
      case 'call':
        void this.#call(link, frame);
        break;
      case 'visibility':
        link.visible = frame.visible === true;
        if (link.visible) core().onFocus();
        break;
      case 'consentDecline':
        onDecline(String(frame.id));
        break;
      case 'notificationClick':
        onNotificationClick(String(frame.id));
        break;
    }
  }

  async #call(link: OpenLink, call: Readonly<Record<string, unknown>>): Promise<void> {
    const { id, method, args, strictLimits } = call;
    const answer = (result: Readonly<Record<string, unknown>>) =>
      link.socket.send(encodePortJson({ type: 'result', id, ...result }));
    if (link.calls >= CALLS_MAX) return answer({ ok: false, error: 'host-too-many-calls' });
    link.calls++;
    try {
      const value = await this.#callers.run(link.id, () =>
        this.#options.core().dispatch(method, args, { strictLimits: strictLimits === true }),
      );
      answer({ ok: true, value });
    } catch (error) {
      const errorCode = error instanceof VerdalError ? error.code : undefined;
      answer({ ok: false, error: messageOf(error), ...(errorCode && { errorCode }) });
    } finally {
      link.calls--;
    }
  }
}

function frameIn(text: string): Readonly<Record<string, unknown>> | null {
  try {
    const frame = decodePortJson(text);
    return isRecord(frame) ? frame : null;
  } catch {
    return null;
  }
}
