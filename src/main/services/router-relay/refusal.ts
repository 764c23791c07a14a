/** Answers that the relay gives an engine by itself, in the form in which the router refuses. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { writeJson } from '../../../shared/node/http-bodies.ts';

/** How long the rest of a refused body may still arrive. */
const LINGER_MS = 1000;

export class Refusal extends Error {
  readonly status: number;

  /** Without a message the answer has no body. */
  constructor(status: number, message = '') {
    super(message);
    this.status = status;
  }
}

export function refuse(
  request: IncomingMessage,
  response: ServerResponse,
  { status, message }: Refusal,
): void {
  if (message) {
    const error = { code: status, message, type: 'tarn_error' };
    writeJson(response, status, { error }, { 'Content-Type': 'application/json' }, true);
  } else {
    response.writeHead(status, { 'Content-Length': 0 }).end();
  }
  // The connection goes on to the engine's next request.
  if (request.readableEnded) return;
  // A connection closed in the midst of an upload would take the answer with it.
  const timer = setTimeout(() => request.socket.destroy(), LINGER_MS);
  request.once('close', () => clearTimeout(timer)).resume();
}
