/** One request to a server, and its answer as `fetch` would give it. */
import {
  type Agent,
  type ClientRequest,
  type IncomingMessage,
  request as requestPlain,
} from 'node:http';
import { request as requestSecure } from 'node:https';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { webBody } from '../../../../shared/node/http-bodies.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { BoundedRemoteBody } from './bounded-remote-body.ts';
import {
  POOLS,
  type PoolName,
  RESPONSE_HEAD_BYTES_MAX,
  responseLimit,
  SSE_IDLE_MS,
} from './transport-limits.ts';

const WITHOUT_BODY: readonly number[] = [204, 205];
/** They tell of this one connection, or would make the answer set something. */
const DROPPED_HEADERS: readonly string[] = ['set-cookie', 'connection', 'transfer-encoding'];

export interface RemoteRequest {
  readonly url: URL;
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Buffer;
  readonly pool: PoolName;
  readonly agent: Agent;
  readonly signal: AbortSignal;
  /** The runtime passes a caller's cancellation on only while the `Request` that it came with lives. */
  readonly heldForSignal: readonly unknown[];
  /** Whether it does no harm when the server gets it twice. */
  readonly repeatable: boolean;
  /** On this computer, in place of the host. */
  readonly port: number | undefined;
}

/** Fails with "remote-connection-failed" and its cause, unless the answer itself is refused. */
export async function exchange(request: RemoteRequest): Promise<Response> {
  const first = await attempt(request);
  if (first instanceof Response) return first;
  const second = request.repeatable && first.isStaleSocket ? await attempt(request) : first;
  if (second instanceof Response) return second;
  throw connectionFailed(second.error);
}

function connectionFailed(cause: unknown): VerdalError {
  return new VerdalError('remote-connection-failed', undefined, { cause });
}

interface Failure {
  readonly error: unknown;
  /** The server had closed a socket that was kept open for the next request. */
  readonly isStaleSocket: boolean;
}

function attempt(request: RemoteRequest): Promise<Response | Failure> {
  const { url, body, signal, pool } = request;
  const { responseMs, idleMs } = POOLS[pool];
  const { promise, resolve, reject } = Promise.withResolvers<Response | Failure>();
  const asked = ask(request);
  const late = setTimeout(() => asked.destroy(new Error('remote-connection-timeout')), responseMs);
  const fail = (error: unknown) => {
    clearTimeout(late);
    const isStaleSocket =
      asked.reusedSocket &&
      !signal.aborted &&
      isRecord(error) &&
      (error.code === 'ECONNRESET' || error.code === 'EPIPE');
    resolve({ error: signal.aborted ? signal.reason : error, isStaleSocket });
  };
  asked.setTimeout(idleMs);
  asked.on('timeout', () => asked.destroy(new Error('remote-connection-idle')));
  asked.on('error', fail);
  // One that wants to change the protocol is hung up on, which is no error.
  asked.on('close', () => fail(new Error('remote-connection-closed')));
  asked.on('response', answer => {
    clearTimeout(late);
    try {
      resolve(responseOf(request, asked, answer));
    } catch (error) {
      reject(error instanceof VerdalError ? error : connectionFailed(error));
      asked.destroy();
    }
  });
  if (body.length === 0) asked.end();
  else {
    // Node.js tells it by itself only where a body is usual, which it isn't in a deletion.
    asked.setHeader('content-length', body.length);
    asked.end(body);
  }
  return promise;

  function ask({ method, headers, agent, port }: RemoteRequest): ClientRequest {
    const options = { method, headers, agent, signal, maxHeaderSize: RESPONSE_HEAD_BYTES_MAX };
    const send = url.protocol === 'https:' ? requestSecure : requestPlain;
    if (port === undefined) return send(url, options);
    const place = { hostname: '127.0.0.1', port, servername: url.hostname };
    return send(url, { ...options, ...place, headers: { ...headers, host: url.host } });
  }
}

function responseOf(
  { url, method, pool }: RemoteRequest,
  asked: ClientRequest,
  answer: IncomingMessage,
): Response {
  const { statusCode: status = 502, statusMessage: statusText = '', headers } = answer;
  const encoding = headers['content-encoding'] ?? 'identity';
  if ((status >= 300 && status < 400) || encoding.toLowerCase() !== 'identity') {
    throw new VerdalError('remote-redirect-or-encoding-rejected');
  }
  const init = { status, statusText, headers: keptHeaders(answer) };
  if (WITHOUT_BODY.includes(status) || method === 'HEAD') {
    answer.resume();
    return new Response(null, init);
  }
  const isEvents = /^text\/event-stream/i.test(headers['content-type'] ?? '');
  if (isEvents) asked.setTimeout(SSE_IDLE_MS);
  // Elsewhere the label alone would free an answer of its limit.
  return new Response(bodyOf(answer, url.pathname, isEvents && pool === 'stream'), init);
}

function keptHeaders({ headersDistinct }: IncomingMessage): Headers {
  const kept = new Headers();
  for (const [name, values = []] of Object.entries(headersDistinct)) {
    if (DROPPED_HEADERS.includes(name)) continue;
    for (const value of values) kept.append(name, value);
  }
  return kept;
}

function bodyOf(answer: IncomingMessage, path: string, sse: boolean): ReadableStream<Uint8Array> {
  const { maxBytes, tooLarge } = responseLimit(path);
  const body = new BoundedRemoteBody(sse, maxBytes, tooLarge);
  const interrupted = (cause?: unknown) =>
    body.destroy(new VerdalError('remote-response-interrupted', undefined, { cause }));
  answer.on('error', interrupted);
  answer.on('close', () => {
    if (!answer.complete) interrupted();
  });
  body.on('close', () => answer.destroy());
  return webBody(answer.pipe(body));
}
