/** Answers that the proxy gives by itself. */
import { type IncomingMessage, type ServerResponse, STATUS_CODES } from 'node:http';
import type { Socket } from 'node:net';
import { writeJson } from '../../../shared/node/http-bodies.ts';
import { closeAfterClient } from './closing.ts';

const JSON_CONTENT = { 'Content-Type': 'application/json' };

export class Refusal extends Error {
  readonly status: number;
  readonly reason: string | undefined;
  readonly headers: Readonly<Record<string, string>>;

  constructor(
    status: number,
    message: string,
    reason?: string,
    headers: Readonly<Record<string, string>> = {},
  ) {
    super(message);
    this.status = status;
    this.reason = reason;
    this.headers = headers;
  }

  get body(): { readonly error: string; readonly reason: string | undefined } {
    return { error: this.message, reason: this.reason };
  }
}

export function upstreamFailed(reason: 'dns' | 'connect' | 'request'): Refusal {
  return new Refusal(502, 'upstream failed', reason);
}

/** For a client that asked for a tunnel: there the server speaks HTTP no longer. */
export function rawReply(socket: Socket, { status, headers, body }: Refusal): void {
  const text = JSON.stringify(body);
  const lines = Object.entries({
    ...JSON_CONTENT,
    'Content-Length': Buffer.byteLength(text),
    ...headers,
    Connection: 'close',
  }).map(([name, value]) => `${name}: ${value}`);
  socket.write([`HTTP/1.1 ${status} ${STATUS_CODES[status]}`, ...lines, '', text].join('\r\n'));
  closeAfterClient(socket);
}

export function jsonReply(
  request: IncomingMessage,
  response: ServerResponse,
  { status, headers, body }: Refusal,
): void {
  request.resume();
  if (response.destroyed || response.headersSent) return;
  writeJson(response, status, body, { ...JSON_CONTENT, ...headers }, true);
}
