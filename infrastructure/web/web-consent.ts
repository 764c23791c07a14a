/**
 * What the host wants confirmed in a window of its own, for which this page can't speak: the page
 * only opens that window, or declines.
 */
import { Emitter } from '../../src/shared/emitter.ts';
import { isSafeTransport } from '../../src/shared/loopback.ts';
import { isRecord } from '../../src/shared/unknown-values.ts';
import type { WebConfig } from './web-config.ts';

export interface WebConsent {
  readonly id: string;
  readonly message: string;
  /** The host's page for it, once it is known. */
  readonly url: string | null;
  /** Its window was opened. */
  readonly opened: boolean;
  /** There is no such page: it can only be declined. */
  readonly unavailable: boolean;
}

export interface ConsentDeps {
  readonly resolveUrl: (id: string) => Promise<string>;
  readonly open: (url: string) => Window | null;
  readonly decline: (id: string) => void;
}

/** One at a time: a newer request declines the older. */
export class WebConsentState {
  readonly #changes = new Emitter<void>();
  #request: WebConsent | null = null;
  #popup: Window | null = null;

  readonly get = (): WebConsent | null => this.#request;

  readonly subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  async open(deps: ConsentDeps, id: string, message: string): Promise<void> {
    if (this.#request) deps.decline(this.#request.id);
    const request = { id, message, url: null, opened: false, unavailable: false };
    this.#show(request);
    const url = await deps.resolveUrl(id).catch(() => null);
    if (this.#request !== request) return;
    if (url === null) this.#show({ ...request, unavailable: true });
    else this.#openWindow(deps, { ...request, url }, url);
  }

  reopen(deps: ConsentDeps): void {
    if (this.#request?.url) this.#openWindow(deps, this.#request, this.#request.url);
  }

  decline(deps: ConsentDeps): void {
    if (!this.#request) return;
    deps.decline(this.#request.id);
    this.#end();
  }

  /** The host has its answer, or needs none any more. */
  closeById(id: string): void {
    if (this.#request?.id === id) this.#end();
  }

  /** The connection was lost: the host asks anew for what is still open, in the same window. */
  forget(): void {
    this.#popup = null;
    if (this.#request) this.#show(null);
  }

  #openWindow(deps: ConsentDeps, request: WebConsent, url: string): void {
    this.#popup = deps.open(url);
    this.#show({ ...request, opened: this.#popup !== null });
  }

  #end(): void {
    try {
      this.#popup?.close();
    } catch {
      // The user has closed it.
    }
    this.forget();
  }

  #show(request: WebConsent | null): void {
    this.#request = request;
    this.#changes.emit();
  }
}

/** The page's own. */
export const webConsent = new WebConsentState();

export async function requestConsentUrl(
  fetchAnswer: typeof fetch,
  { consent }: Pick<WebConfig, 'consent'>,
  pageUrl: string,
  id: string,
): Promise<string> {
  if (consent === null) throw new Error('consent-unavailable');
  const response = await fetchAnswer(new URL(consent, pageUrl), {
    method: 'POST',
    credentials: 'same-origin',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ id }),
  });
  if (!response.ok) throw new Error(`consent-unavailable: ${response.status}`);
  const answer: unknown = await response.json().catch(() => null);
  const url = isRecord(answer) && typeof answer.url === 'string' ? URL.parse(answer.url) : null;
  if (!url || !isSafeTransport(url)) throw new Error('consent-unavailable: bad url');
  return url.href;
}
