/** One socket to the host after another: each begins with a ticket and counts once it is greeted. */
import { VerdalError } from '../../src/domain/ports/port-errors.ts';
import { isRecord } from '../../src/shared/unknown-values.ts';
import { decodePortJson, encodePortJson } from '../../src/shared/web-host/port-json.ts';
import type { WindowFrame } from '../../src/shared/web-host/web-host-protocol.ts';
import { HostWakingError } from './socket-ticket.ts';

/** The protocol's own code for it, 1002, is one that browsers don't let a page use. */
const MALFORMED_FRAME = 4002;

export type IncomingFrame = Readonly<Record<string, unknown>>;

export interface HostConnectionOptions {
  /** Gives the address of the next socket. */
  readonly connect: (signal: AbortSignal) => Promise<string>;
  readonly WebSocket: typeof WebSocket;
  /** The wait before the next attempt, by how many have failed. */
  readonly retryMs: (attempt: number) => number;
  readonly ticketTimeoutMs: number;
  readonly handshakeTimeoutMs: number;
  readonly onFrame: (frame: IncomingFrame) => void;
  /** The socket is gone, and with it all that was under way on it. */
  readonly onDrop: () => void;
}

export class HostConnection {
  readonly #options: HostConnectionOptions;
  #socket: WebSocket | null = null;
  #base = '';
  #ticket: AbortController | null = null;
  #handshake: ReturnType<typeof setTimeout> | undefined;
  #reconnect: ReturnType<typeof setTimeout> | undefined;
  #attempt = 0;
  #closed = false;

  constructor(options: HostConnectionOptions) {
    this.#options = options;
    void this.#connect();
  }

  /** Where the host's files are, beside the socket. */
  get base(): string {
    return this.#base;
  }

  /** The host has said hello. */
  greeted(): void {
    clearTimeout(this.#handshake);
    this.#attempt = 0;
  }

  /** Throws for a frame that can't be written, or that may not have gone out whole. */
  send(frame: WindowFrame): void {
    const text = encodePortJson(frame);
    try {
      this.#socket?.send(text);
    } catch (cause) {
      throw new VerdalError('host-call-outcome-unknown', undefined, { cause });
    }
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    clearTimeout(this.#handshake);
    clearTimeout(this.#reconnect);
    this.#ticket?.abort(new VerdalError('host-connection-closed'));
    const socket = this.#socket;
    this.#socket = null;
    socket?.close();
  }

  async #connect(): Promise<void> {
    try {
      const address = await this.#requestTicket();
      if (!this.#closed) this.#open(address);
    } catch (error) {
      this.#retry(error instanceof HostWakingError ? error.retryMs : undefined);
    }
  }

  async #requestTicket(): Promise<string> {
    const ticket = new AbortController();
    this.#ticket = ticket;
    const { promise: aborted, reject } = Promise.withResolvers<never>();
    ticket.signal.addEventListener('abort', () => reject(ticket.signal.reason), { once: true });
    const timeout = setTimeout(
      () => ticket.abort(new Error('host-ticket-timeout')),
      this.#options.ticketTimeoutMs,
    );
    try {
      return await Promise.race([this.#options.connect(ticket.signal), aborted]);
    } finally {
      clearTimeout(timeout);
    }
  }

  #open(address: string): void {
    const socket = new this.#options.WebSocket(address);
    const { protocol, host } = new URL(address);
    this.#base = `${protocol === 'wss:' ? 'https:' : 'http:'}//${host}`;
    this.#socket = socket;
    const drop = () => {
      if (this.#socket !== socket) return;
      clearTimeout(this.#handshake);
      this.#socket = null;
      this.#options.onDrop();
      this.#retry();
    };
    const fail = () => {
      drop();
      socket.close();
    };
    socket.addEventListener('message', ({ data }) => {
      if (this.#socket !== socket) return;
      const frame = readFrame(data);
      if (frame) {
        this.#options.onFrame(frame);
        return;
      }
      socket.close(MALFORMED_FRAME, 'malformed frame');
      drop();
    });
    socket.addEventListener('close', drop);
    socket.addEventListener('error', fail);
    this.#handshake = setTimeout(fail, this.#options.handshakeTimeoutMs);
  }

  /** Only attempts that the host didn't put off count as failed. */
  #retry(putOffMs?: number): void {
    if (this.#closed) return;
    clearTimeout(this.#reconnect);
    const wait = putOffMs ?? this.#options.retryMs(this.#attempt++);
    this.#reconnect = setTimeout(() => void this.#connect(), wait);
  }
}

function readFrame(data: unknown): IncomingFrame | null {
  if (typeof data !== 'string') return null;
  try {
    const frame = decodePortJson(data);
    return isRecord(frame) ? frame : null;
  } catch {
    return null;
  }
}
