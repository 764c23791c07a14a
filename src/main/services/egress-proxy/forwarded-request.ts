/** One plain HTTP request, passed on over a connection of its own. */
import { request as httpRequest, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { endThenDestroy } from './closing.ts';
import { Deadlines } from './deadlines.ts';
import { bodyFraming, forwardedHeaders } from './forwarded-headers.ts';
import { jsonReply, upstreamFailed } from './refusal.ts';

/** Of the bodies in both directions together. */
const HTTP_FORWARD_MAX_BYTES = 256 * 1024 * 1024;
export const HTTP_IDLE_TIMEOUT_MS = 60_000;
export const HTTP_OVERALL_TIMEOUT_MS = 10 * 60_000;

export interface ForwardedRequest {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  readonly url: URL;
  /** Connected to the checked address. */
  readonly upstream: Socket;
  readonly closed: AbortSignal;
}

export function forwardHttp({ request, response, url, upstream, closed }: ForwardedRequest): void {
  const asked = httpRequest({
    createConnection: () => upstream,
    method: request.method,
    path: url.pathname + url.search,
    headers: {
      ...forwardedHeaders(request.headers),
      ...bodyFraming(request.headers),
      host: url.host,
      connection: 'keep-alive',
    },
  });
  /** What may still come of the request is of no interest, nor is the rest of its body. */
  const letGo = () => {
    deadlines.stop();
    asked.off('error', fail).on('error', () => {});
    request.unpipe(asked).resume();
  };
  const cut = () => {
    letGo();
    upstream.destroy();
    response.destroy();
  };
  const fail = () => {
    letGo();
    upstream.destroy();
    if (response.headersSent) response.destroy();
    else jsonReply(request, response, upstreamFailed('request'));
  };
  const deadlines = new Deadlines(HTTP_IDLE_TIMEOUT_MS, HTTP_OVERALL_TIMEOUT_MS, cut);
  let bytes = 0;
  const count = (chunk: Buffer) => {
    deadlines.touch();
    bytes += chunk.length;
    if (bytes > HTTP_FORWARD_MAX_BYTES) cut();
  };

  closed.addEventListener('abort', () => {
    letGo();
    asked.destroy();
  });
  request.on('data', count).on('error', () => asked.destroy());
  request.pipe(asked);
  // Nobody was told that another protocol may follow.
  asked
    .on('error', fail)
    .on('upgrade', fail)
    .on('response', answer => {
      try {
        response.writeHead(
          answer.statusCode || 502,
          answer.statusMessage ?? '',
          forwardedHeaders(answer.headers),
        );
      } catch {
        // The server sent what may not be sent on, and the answer has kept it.
        response.statusMessage = '';
        fail();
        return;
      }
      answer.on('data', count).on('error', cut);
      answer.once('end', () => {
        letGo();
        endThenDestroy(upstream);
      });
      answer.pipe(response);
    });
}
