/** Takes each request as far as its route, and turns every failure into an answer. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { TLSSocket } from 'node:tls';
import { isLoopbackHostname } from '../../src/shared/loopback.ts';
import { BodyAccumulator } from '../../src/shared/node/http-bodies.ts';
import { messageOf } from '../../src/shared/unknown-values.ts';
import { HttpFailure } from './http-failure.ts';
import type { RouterState } from './router-state.ts';
import { routeFor } from './routes.ts';

const RELAY_PATH = '/app/v1/remote/relay';
const BODY_LIMIT = 64 * 1024 * 1024;

export async function handleRequest(
  state: RouterState,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  try {
    const url = addressOf(request);
    const collected = new BodyAccumulator(BODY_LIMIT);
    for await (const chunk of request) collected.push(chunk);
    const body = collected.finish();
    const { method = 'GET', url: path = '/', headers } = request;
    state.onRequest({ method, path, headers, body: body.toString() });
    if (await state.troubles.spoil(path, response)) return;
    const route = routeFor(method, url);
    if (!route) throw new HttpFailure({ refuse: 404, message: 'The stand-in has no such path' });
    await route({ state, url, request, body, response });
  } catch (error) {
    fail(response, error);
  }
}

/** Only the relay of the account's computers speaks anything but HTTP. */
export function handleUpgrade(
  state: RouterState,
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
): void {
  try {
    if (addressOf(request).pathname !== RELAY_PATH) throw new Error('no such path');
    state.relay.accept(request, socket, head);
  } catch {
    socket.end('HTTP/1.1 404 Not Found\r\nconnection: close\r\n\r\n');
  }
}

/**
 * A page of the web can reach this port, under a name of its own or from the developer's browser:
 * neither is answered.
 */
function addressOf({ headers, url = '/', socket }: IncomingMessage): URL {
  const { host = '', origin } = headers;
  const own = `${socket instanceof TLSSocket ? 'https' : 'http'}://${host}`;
  if (!URL.canParse(own) || !isLoopbackHostname(new URL(own).hostname)) {
    throw new HttpFailure({ refuse: 421, message: 'The stand-in answers on this computer only' });
  }
  if (origin !== undefined && origin !== own) {
    throw new HttpFailure({ refuse: 403, message: 'The stand-in answers no other page' });
  }
  return new URL(url, own);
}

function fail(response: ServerResponse, error: unknown): void {
  if (response.headersSent || response.destroyed) {
    response.destroy();
    return;
  }
  const failure =
    error instanceof HttpFailure
      ? error
      : new HttpFailure({ refuse: 500, message: `The stand-in failed: ${messageOf(error)}` });
  failure.writeTo(response);
}
