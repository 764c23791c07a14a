/** Decides on what pages ask for before anything is requested. */
import type { HeadersOf } from './page-server.ts';
import type { HeaderEntry, PausedRequest } from './protocol.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** Headers that tell how a body came to us, and not what it is. */
const OF_THE_WAY = ['content-encoding', 'content-length', 'transfer-encoding'];

export interface RequestRules {
  /** Whether a frame may go to an address. */
  mayOpen(frame: string, address: string): boolean;
  /** For pages that another server gives. */
  readonly headersOf: HeadersOf;
  /** Where else an address is served. */
  servedAt(address: string): string | undefined;
}

export class RequestGuard {
  readonly #browser: ProtocolSession;
  readonly #rules: RequestRules;

  constructor(browser: ProtocolSession, rules: RequestRules) {
    this.#browser = browser;
    this.#rules = rules;
    browser.on('Fetch.requestPaused', request => {
      const { requestId, responseStatusCode, responseErrorReason } = request;
      if (responseErrorReason) browser.tell('Fetch.continueRequest', { requestId });
      else if (responseStatusCode) void this.#onAnswer(request, responseStatusCode);
      else this.#onRequest(request);
    });
  }

  /** Stops documents, and everything that is asked for under the schemes. */
  async watch(schemes: readonly string[]): Promise<void> {
    await this.#browser.send('Fetch.enable', {
      patterns: [
        { urlPattern: '*', resourceType: 'Document' },
        ...schemes.map(scheme => ({ urlPattern: `${scheme}:*` })),
      ],
    });
  }

  #onRequest({ requestId, request, frameId, resourceType }: PausedRequest): void {
    const place = this.#rules.servedAt(request.url);
    if (place !== undefined) {
      this.#browser.tell('Fetch.fulfillRequest', {
        requestId,
        responseCode: 307,
        responseHeaders: [{ name: 'Location', value: place }],
      });
    } else if (resourceType === 'Document' && !this.#rules.mayOpen(frameId, request.url)) {
      // An aborted request leaves the page where it is.
      this.#browser.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    } else {
      const interceptResponse = entriesOf(this.#rules.headersOf(request.url)).length > 0;
      this.#browser.tell('Fetch.continueRequest', { requestId, interceptResponse });
    }
  }

  /** Written anew, since browsers read a document's policy before they let us change its headers. */
  async #onAnswer(
    { requestId, request, responseHeaders = [] }: PausedRequest,
    responseCode: number,
  ): Promise<void> {
    try {
      const { body, base64Encoded } = await this.#browser.send('Fetch.getResponseBody', {
        requestId,
      });
      const added = entriesOf(this.#rules.headersOf(request.url));
      const replaced = [...OF_THE_WAY, ...added.map(({ name }) => name.toLowerCase())];
      const kept = responseHeaders.filter(({ name }) => !replaced.includes(name.toLowerCase()));
      await this.#browser.send('Fetch.fulfillRequest', {
        requestId,
        responseCode,
        responseHeaders: [...kept, ...added],
        body: base64Encoded ? body : Buffer.from(body).toString('base64'),
      });
    } catch {
      // A redirection has no body, and its target gets the headers.
      this.#browser.tell('Fetch.continueRequest', { requestId });
    }
  }
}

function entriesOf(headers: ReturnType<HeadersOf>): readonly HeaderEntry[] {
  return Array.from(headers, ([name, value]) => ({ name, value }));
}
