/** The line to one terminal of a server's engine: its output comes as text, and so does what is typed. */
import { type ClientOptions, type RawData, WebSocket } from 'ws';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteClients } from '../connections/remote-clients.ts';

const HANDSHAKE_MS = 10_000;
const MESSAGE_BYTES_MAX = 262_144;
const CONTROL_BYTES_MAX = 4096;
/** So much may wait to be sent. */
const UNSENT_BYTES_MAX = 262_144;

const controlSchema = z.object({ cursor: z.int().min(0) });

export interface TerminalPlace {
  readonly ptyId: string;
  readonly directory: string;
  /** Where the output is to go on. */
  readonly cursor: number;
  readonly ticket: string | null;
}

export interface TerminalListener {
  text(output: string): void;
  /** The server tells how much output there was in all. */
  cursor(position: number): void;
  /** Once, for every end. */
  ended(): void;
}

/** The server has answered, but not with a terminal. */
export class TerminalAttachHttpError extends VerdalError {
  readonly status: number | undefined;

  constructor(code: string, status: number | undefined) {
    super(code);
    this.status = status;
  }

  get isTemporary(): boolean {
    return this.status !== undefined && this.status >= 500 && this.status <= 599;
  }
}

export class TerminalSocket {
  readonly opened: Promise<void>;
  readonly #socket: WebSocket;

  constructor(client: RemoteClients, place: TerminalPlace, listener: TerminalListener) {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const socket = new WebSocket(...connectionTo(client, place));
    this.#socket = socket;
    this.opened = promise;
    // Whoever waits for it hears of it; the others see the end.
    promise.catch(() => {});
    socket.on('open', resolve);
    socket.on('unexpected-response', (_, { statusCode }) => {
      reject(new TerminalAttachHttpError('remote-terminal-connection-failed', statusCode));
      socket.terminate();
    });
    socket.on('error', cause => {
      reject(new VerdalError('remote-terminal-connection-failed', undefined, { cause }));
    });
    socket.on('close', () => {
      reject(new VerdalError('remote-terminal-connection-closed'));
      listener.ended();
    });
    socket.on('message', (data: RawData, isBinary) => {
      const bytes = data as Buffer;
      if (!isBinary) listener.text(bytes.toString());
      else if (bytes[0] === 0 && bytes.length <= CONTROL_BYTES_MAX) this.#control(bytes, listener);
    });
  }

  get isOpen(): boolean {
    return this.#socket.readyState === WebSocket.OPEN;
  }

  async send(text: string): Promise<void> {
    if (this.#socket.bufferedAmount > UNSENT_BYTES_MAX) {
      throw new VerdalError('remote-terminal-pressure');
    }
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    this.#socket.send(text, cause => {
      if (!cause) resolve();
      else reject(new VerdalError('remote-terminal-input-outcome-unknown', undefined, { cause }));
    });
    return promise;
  }

  end(): void {
    this.#socket.terminate();
  }

  #control(bytes: Buffer, listener: TerminalListener): void {
    try {
      listener.cursor(controlSchema.parse(JSON.parse(bytes.toString('utf8', 1))).cursor);
    } catch {
      this.end();
    }
  }
}

function connectionTo(
  { baseUrl, authorization, generation, caPem, loopbackPort }: RemoteClients,
  { ptyId, directory, cursor, ticket }: TerminalPlace,
): [URL, ClientOptions] {
  const url = new URL(`${baseUrl}/pty/${encodeURIComponent(ptyId)}/connect`);
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:';
  url.searchParams.set('directory', directory);
  url.searchParams.set('cursor', String(cursor));
  if (ticket !== null) url.searchParams.set('ticket', ticket);
  const { host, hostname } = url;
  const headers = {
    authorization,
    ...(generation !== undefined && { 'x-tarn-generation': String(generation) }),
    ...(loopbackPort !== undefined && { host }),
  };
  if (loopbackPort !== undefined) url.host = `127.0.0.1:${loopbackPort}`;
  return [
    url,
    {
      headers,
      followRedirects: false,
      perMessageDeflate: false,
      maxPayload: MESSAGE_BYTES_MAX,
      handshakeTimeout: HANDSHAKE_MS,
      minVersion: 'TLSv1.2',
      ...(caPem !== undefined && { ca: caPem }),
      ...(loopbackPort !== undefined && { servername: hostname }),
    },
  ];
}
