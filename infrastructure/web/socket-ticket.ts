/** The address of the socket, which the host gives out for one use and only to who is signed in. */
import { isRecord } from '../../src/shared/unknown-values.ts';
import type { WebConfig } from './web-config.ts';

const WAKING_WAIT_MS = 2000;
const WAKING_WAIT_MAX_MS = 30_000;

/** The host is starting and has said when to ask again. */
export class HostWakingError extends Error {
  override readonly name = 'HostWakingError';
  readonly retryMs: number;

  constructor(retryMs: number) {
    super('host-waking');
    this.retryMs = retryMs;
  }
}

export interface TicketRequest {
  readonly fetch: typeof fetch;
  readonly config: Pick<WebConfig, 'socket'>;
  readonly pageUrl: string;
  /** The host wants the user to sign in on this page of it. */
  readonly redirectToSignIn: (url: string) => void;
  readonly signal: AbortSignal;
}

export async function requestSocketTicket(request: TicketRequest): Promise<string> {
  // Called as a method, a browser's own refuses.
  const { fetch: fetchAnswer, config, pageUrl, signal } = request;
  const response = await fetchAnswer(new URL(config.socket, pageUrl), {
    method: 'POST',
    credentials: 'same-origin',
    signal,
  });
  const answer: unknown = await response.json().catch(() => null);
  const { signIn, error, retryMs, url } = isRecord(answer) ? answer : {};
  if (response.status === 401 && typeof signIn === 'string') {
    const page = URL.parse(signIn, pageUrl);
    if (page?.origin === new URL(pageUrl).origin) request.redirectToSignIn(page.href);
  }
  if (response.status === 503 && error === 'host-waking') throw new HostWakingError(wait(retryMs));
  if (!response.ok) throw new Error(`host-ticket-refused: ${response.status}`);
  if (typeof url !== 'string' || !url) throw new Error('host-ticket-refused: no url');
  return socketUrl(new URL(url, pageUrl));
}

function wait(retryMs: unknown): number {
  const asked = typeof retryMs === 'number' && retryMs > 0 ? retryMs : WAKING_WAIT_MS;
  return Math.min(asked, WAKING_WAIT_MAX_MS);
}

/** `http` becomes `ws`, `https` becomes `wss`. */
function socketUrl({ href }: URL): string {
  return href.replace(/^http/, 'ws');
}
