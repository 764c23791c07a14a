/**
 * Addresses of the application's own schemes. The browser asks nobody for them, so their requests
 * are sent on to our server, which lets the application answer.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import type { RequestHandler } from '../shell.ts';
import type { PageAddresses } from './addresses.ts';
import { Secret } from './secret.ts';

const ALLOWED_ORIGIN = 'Access-Control-Allow-Origin';
/** What the application takes its pages for: to it they lie in files. */
const FILE_ORIGIN = 'file://';

export class OwnSchemes {
  readonly #addresses: PageAddresses;
  readonly #handlers = new Map<string, RequestHandler>();
  /** Part of every address that we serve, so that nobody can make one up. */
  readonly #secret = new Secret();

  constructor(addresses: PageAddresses) {
    this.#addresses = addresses;
  }

  get names(): readonly string[] {
    return [...this.#handlers.keys()];
  }

  handle(name: string, handler: RequestHandler): void {
    this.#handlers.set(name, handler);
  }

  /** Where we serve an address of our own; nothing for all others. */
  servedAt(url: string): string | undefined {
    const name = url.slice(0, url.indexOf(':'));
    if (!this.#handlers.has(name)) return undefined;
    return `${this.#originOf(name)}/${this.#secret.word}/${encodeURIComponent(url)}`;
  }

  /** A policy that allows a scheme has to allow the places where we serve it as well. */
  allowedBy(policy: string): string {
    return this.names.reduce(
      (allowed, name) =>
        allowed.replace(
          new RegExp(`(?<=\\s)${name}:(?=[\\s;]|$)`, 'g'),
          `$& ${this.#originOf(name)} ${this.#addresses.frameOrigins(name)}`,
        ),
      policy,
    );
  }

  /** False when the request is none of ours. */
  async serve(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const url = this.#askedBy(request);
    if (url === undefined) return false;
    const handler = this.#handlers.get(url.slice(0, url.indexOf(':')));
    const { origin = '' } = request.headers;
    const isOurPage = handler !== undefined && this.#addresses.isOurs(origin);
    if (isOurPage) request.headers.origin = FILE_ORIGIN;
    await answerWith(isOurPage ? openTo(origin, handler) : handler, url, request, response);
    return true;
  }

  #askedBy({ url: path = '', headers }: IncomingMessage): string | undefined {
    const [, secret, encoded = ''] = path.split('/');
    if (this.#secret.is(secret)) return decodeURIComponent(encoded);
    return this.#addresses.fromFrame(headers.host ?? '', path);
  }

  #originOf(name: string): string {
    return `http://${name}.${this.#addresses.domain}`;
  }
}

/** What may be read by pages in files may be read by the page of that origin. */
function openTo(origin: string, handler: RequestHandler): RequestHandler {
  return async request => {
    const answer = await handler(request);
    if (answer.headers.get(ALLOWED_ORIGIN) === FILE_ORIGIN) {
      answer.headers.set(ALLOWED_ORIGIN, origin);
    }
    return answer;
  };
}

/** Lets a handler answer a request for an address of its scheme. */
export async function answerWith(
  handler: RequestHandler | undefined,
  url: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { range, origin } = request.headers;
  const headers = { ...(range && { range }), ...(origin && { origin }) };
  const answer = await handler?.(new Request(url, { method: request.method ?? 'GET', headers }));
  response.writeHead(answer?.status ?? 404, Object.fromEntries(answer?.headers ?? []));
  const body = answer?.body as ReadableStream | null | undefined;
  await pipeline(body ? Readable.fromWeb(body) : Readable.from([]), response);
}
