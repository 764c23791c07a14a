import { redactSecrets } from '../log/secrets.ts';

/**
 * What callers can do about a failure: sign the user out, wait, retry quietly, show an error.
 * "offline" is a router that gave no answer, "invalid" one whose answer can't be used.
 */
export type RouterErrorKind = 'unauthenticated' | 'rate-limited' | 'offline' | 'http' | 'invalid';

export interface RouterErrorDetails {
  /** Of the answer; 0 when there was none. */
  readonly status?: number;
  /** Seconds to wait before the next try; 0 when the router named none. */
  readonly retryAfterSec?: number;
  readonly cause?: unknown;
}

export class RouterError extends Error {
  override readonly name = 'RouterError';
  readonly kind: RouterErrorKind;
  readonly status: number;
  readonly retryAfterSec: number;

  constructor(kind: RouterErrorKind, message: string, details: RouterErrorDetails = {}) {
    // Routers like to repeat the key that they refuse.
    super(redactSecrets(message), { cause: details.cause });
    this.kind = kind;
    this.status = details.status ?? 0;
    this.retryAfterSec = details.retryAfterSec ?? 0;
  }
}
