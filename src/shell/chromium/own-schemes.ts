/**
 * Addresses of the application's own schemes. The browser asks nobody for them, so their requests
 * are sent on to our server, which lets the application answer.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import type { RequestHandler } from '../shell.ts';
import { Secret } from './secret.ts';

export class OwnSchemes {
  readonly #handlers = new Map<string, RequestHandler>();
  /** Part of every address that we serve, so that nobody can make one up. */
  readonly #secret = new Secret();

  get names(): readonly string[] {
    return [...this.#handlers.keys()];
  }

  handle(name: string, handler: RequestHandler): void {
    this.#handlers.set(name, handler);
  }

  /** Where we serve an address of our own; nothing for all others. */
  servedAt(url: string, domain: string): string | undefined {
    const name = url.slice(0, url.indexOf(':'));
    if (!this.#handlers.has(name)) return undefined;
    return `${originOf(name, domain)}/${this.#secret.word}/${encodeURIComponent(url)}`;
  }

  /** A policy that allows a scheme has to allow the place where we serve it as well. */
  allowedBy(policy: string, domain: string): string {
    return this.names.reduce(
      (allowed, name) =>
        allowed.replace(
          new RegExp(`(?<=\\s)${name}:(?=[\\s;]|$)`, 'g'),
          `$& ${originOf(name, domain)}`,
        ),
      policy,
    );
  }

  /** False when the request is none of ours. */
  async serve(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const [, secret, encoded = ''] = (request.url ?? '').split('/');
    if (!this.#secret.is(secret)) return false;
    const url = decodeURIComponent(encoded);
    const handler = this.#handlers.get(url.slice(0, url.indexOf(':')));
    const { method = 'GET', headers } = request;
    const answer = await handler?.(
      new Request(url, { method, headers: headers.range ? { Range: headers.range } : {} }),
    );
    response.writeHead(answer?.status ?? 404, Object.fromEntries(answer?.headers ?? []));
    const body = answer?.body as ReadableStream | null | undefined;
    await pipeline(body ? Readable.fromWeb(body) : Readable.from([]), response);
    return true;
  }
}

function originOf(name: string, domain: string): string {
  return `http://${name}.${domain}`;
}
