/**
 * One encrypted conversation between a controller and a host, carried by the relay. Each side greets
 * the other; then both may request, answer and tell. Nothing is repaired: after a frame that can't be
 * read no later one could be, so the channel closes.
 */
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import {
  byeFor,
  CHUNK,
  type ChannelMessage,
  ChunkReader,
  chunkAt,
  PROTOCOL_VERSION,
  textOf,
} from './channel-message.ts';
import type { NoiseTransport } from './noise.ts';

const IDLE_MS = 10 * 60_000;
const REQUEST_TIMEOUT_MS = 30_000;
const NOTHING = new Uint8Array();

/** The way to the other side. */
export interface ChannelOutlet {
  /** Sends one frame or fails. */
  write(frame: Uint8Array): void;
  /**
   * Acts once what was written before has left, in the order of the calls: for what is large or can
   * wait. `act` must not fail.
   */
  whenClear(act: () => void): void;
}

export interface ChannelHandlers {
  /** Without it every request is refused as "forbidden". */
  request?: (method: string, parameters: unknown) => unknown;
  event?: (value: unknown) => void;
  closed?: (reason: string) => void;
}

interface Pending {
  readonly timer: NodeJS.Timeout;
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: unknown) => void;
}

export class SecureChannel {
  readonly id: string;
  /** The device id of the other side. */
  readonly peer: string;
  /** Its owner sets them. */
  handlers: ChannelHandlers = {};
  /** Completes with the other side's greeting, and fails when the channel closes before it. */
  readonly opened: Promise<void>;
  readonly #opening = Promise.withResolvers<void>();
  readonly #outlet: ChannelOutlet;
  readonly #idle: NodeJS.Timeout;
  readonly #incoming = new ChunkReader();
  readonly #pending = new Map<number, Pending>();
  /** A long message that is leaving, and the texts of whatever was said after it. */
  #unsent: Uint8Array[] = [];
  /** How much of the first has left. */
  #sent = 0;
  /** What is to happen once those have left. */
  #held: (() => void)[] = [];
  #lastRequest = 0;
  #transport: NoiseTransport | undefined;
  #isGreeted = false;
  #closeReason: string | undefined;

  constructor(id: string, peer: string, outlet: ChannelOutlet) {
    this.id = id;
    this.peer = peer;
    this.#outlet = outlet;
    this.opened = this.#opening.promise;
    // Whoever doesn't wait for the opening hears of its failure by `closed`.
    this.opened.catch(() => {});
    this.#idle = setTimeout(() => this.close('idle'), IDLE_MS).unref();
  }

  get closed(): boolean {
    return this.#closeReason !== undefined;
  }

  get closeReason(): string | undefined {
    return this.#closeReason;
  }

  /** Takes what the handshake left, and greets. */
  start(transport: NoiseTransport): void {
    if (this.closed) return;
    this.#transport = transport;
    this.#post({ t: 'hello', v: PROTOCOL_VERSION });
  }

  /** Takes a frame that came after the handshake. */
  receive(frame: Uint8Array): void {
    if (this.closed || !this.#transport) return;
    this.#idle.refresh();
    let chunk: Uint8Array;
    try {
      chunk = this.#transport.receive.decrypt(NOTHING, frame);
    } catch {
      this.close('decrypt');
      return;
    }
    let message: ChannelMessage | undefined;
    try {
      message = this.#incoming.add(chunk);
    } catch (error) {
      this.close(messageOf(error));
      return;
    }
    if (message) this.#take(message);
  }

  request(method: string, parameters?: unknown, timeoutMs = REQUEST_TIMEOUT_MS): Promise<unknown> {
    if (this.closed) return Promise.reject(closedError());
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    this.#lastRequest += 1;
    const id = this.#lastRequest;
    const timer = setTimeout(() => {
      this.#settle(id)?.reject(new RemoteError('remote-control-timeout'));
    }, timeoutMs).unref();
    this.#pending.set(id, { timer, resolve, reject });
    try {
      this.#post({ t: 'req', id, m: method, p: parameters });
    } catch (error) {
      this.#settle(id)?.reject(error);
    }
    return promise;
  }

  /** Tells the other side, if it is there. Fails when the value is too large or can't be sent. */
  event(value: unknown): void {
    if (!this.closed && this.#isGreeted) this.#post({ t: 'ev', e: value });
  }

  /** Acts once what this device sent before has left, unless the channel is closed by then. */
  whenClear(act: () => void): void {
    this.#outlet.whenClear(() => {
      if (this.#unsent.length > 0) this.#held.push(act);
      else if (!this.closed) act();
    });
  }

  close(reason: string, notify = true): void {
    if (this.closed) return;
    this.#closeReason = reason;
    if (notify && this.#isGreeted) this.#sayBye(reason);
    clearTimeout(this.#idle);
    this.#incoming.clear();
    this.#unsent = [];
    this.#held = [];
    this.#transport = undefined;
    for (const id of [...this.#pending.keys()]) this.#settle(id)?.reject(closedError());
    this.#opening.reject(new RemoteError(`remote-control-channel-${reason}`));
    this.handlers.closed?.(reason);
  }

  /** Ahead of all that waits: in the midst of a long message the other side closes just as well. */
  #sayBye(reason: string): void {
    try {
      this.#write(chunkAt(textOf(byeFor(reason)), 0));
    } catch {
      // The other side finds out by itself.
    }
  }

  #post(message: ChannelMessage): void {
    if (!this.#transport) throw closedError();
    const text = textOf(message);
    const isBusy = this.#unsent.length > 0;
    if (!isBusy && text.length <= CHUNK) {
      this.#write(chunkAt(text, 0));
      return;
    }
    this.#unsent.push(text);
    if (!isBusy) this.#sendRest();
  }

  /**
   * A long message is sealed and sent piece by piece, as fast as the link takes it. At once it would
   * stop everything else here for a second, and several would be more than the link holds.
   */
  #sendRest(): void {
    this.#outlet.whenClear(() => {
      const [text] = this.#unsent;
      if (!text) return;
      const chunk = chunkAt(text, this.#sent);
      this.#sent += CHUNK;
      if (this.#sent >= text.length) {
        this.#unsent.shift();
        this.#sent = 0;
      }
      try {
        this.#write(chunk);
      } catch {
        // The channel has closed over it.
      }
      if (this.#unsent.length > 0) this.#sendRest();
      else for (const act of this.#held.splice(0)) this.whenClear(act);
    });
  }

  #write(chunk: Uint8Array): void {
    const transport = this.#transport;
    if (!transport) throw closedError();
    this.#idle.refresh();
    try {
      this.#outlet.write(transport.send.encrypt(NOTHING, chunk));
    } catch (error) {
      this.close('send', false);
      throw error;
    }
  }

  #take(message: ChannelMessage): void {
    if (message.t === 'hello') this.#greet(message.v);
    else if (message.t === 'bye') this.close(message.e === 'version' ? 'version' : 'peer', false);
    else if (!this.#isGreeted) this.close('order');
    else if (message.t === 'ev') this.handlers.event?.(message.e);
    else if (message.t === 'req') void this.#serve(message.id, message.m, message.p);
    else this.#takeAnswer(message);
  }

  #greet(version: number): void {
    if (version !== PROTOCOL_VERSION) {
      this.close('version');
      return;
    }
    this.#isGreeted = true;
    this.#opening.resolve();
  }

  #takeAnswer({ id, ok, r, e }: ChannelMessage & { t: 'res' }): void {
    const pending = this.#settle(id);
    if (ok) pending?.resolve(r);
    else pending?.reject(new RemoteError(e ?? 'internal'));
  }

  /** Takes the request out, so that it completes once. */
  #settle(id: number): Pending | undefined {
    const pending = this.#pending.get(id);
    clearTimeout(pending?.timer);
    this.#pending.delete(id);
    return pending;
  }

  async #serve(id: number, method: string, parameters: unknown): Promise<void> {
    const { request } = this.handlers;
    if (!request) {
      this.#answer({ t: 'res', id, ok: false, e: 'forbidden' });
      return;
    }
    try {
      const result = await request(method, parameters);
      this.#answer({ t: 'res', id, ok: true, r: result === undefined ? {} : result });
    } catch (error) {
      const code = error instanceof RemoteError ? error.code : 'internal';
      this.#answer({ t: 'res', id, ok: false, e: code });
    }
  }

  #answer(message: ChannelMessage): void {
    if (this.closed) return;
    try {
      this.#post(message);
    } catch {
      this.close('reply');
    }
  }
}

function closedError(): RemoteError {
  return new RemoteError('remote-control-channel-closed');
}
