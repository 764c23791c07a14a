/** Carries requests to one router, each with what tells the router who asks. */

import { TARN_CLIENT_HEADER, tarnClient } from '../../../shared/tarn-client.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { failOnStatus } from './answer-status.ts';
import { patientFetch } from './patient-fetch.ts';
import { RouterError } from './router-error.ts';

type Fetch = (url: string, init: RequestInit) => Promise<Response>;

export interface RouterTransportOptions {
  readonly baseUrl: string;
  readonly fetch?: Fetch;
  readonly userAgent?: string;
  /** Gives the value that tells our services which client asks. */
  readonly client?: () => string;
}

export interface RouterRequest {
  readonly method: string;
  readonly path: string;
  readonly key: string | null;
  readonly accept: 'application/json' | 'text/event-stream';
  readonly body?: string | FormData | undefined;
  readonly signal: AbortSignal;
}

export class RouterTransport {
  /** Without a slash at its end. */
  readonly baseUrl: string;
  readonly #fetch: Fetch;
  readonly #sendForm: Fetch;
  readonly #userAgent: string;
  readonly #client: () => string;

  constructor(options: RouterTransportOptions) {
    this.baseUrl = options.baseUrl.replace(/\/+$/, '');
    this.#fetch = options.fetch ?? fetch;
    this.#sendForm = options.fetch ?? patientFetch;
    this.#userAgent = options.userAgent ?? 'TarnVerdal';
    this.#client = options.client ?? tarnClient;
  }

  /**
   * Gives an answer only when it is a success. No redirect is followed: it would carry what the user
   * wrote to another address, and without the key, so that the refusal there would end the sign-in.
   */
  async send({ method, path, key, accept, body, signal }: RouterRequest): Promise<Response> {
    const headers = {
      accept,
      'user-agent': this.#userAgent,
      [TARN_CLIENT_HEADER]: this.#client(),
      ...(key !== null && { authorization: bearer(key) }),
      ...(typeof body === 'string' && { 'content-type': 'application/json' }),
    };
    const fetch = body instanceof FormData ? this.#sendForm : this.#fetch;
    const answer = await fetch(this.baseUrl + path, {
      method,
      headers,
      ...(body !== undefined && { body }),
      redirect: 'error',
      signal,
    });
    await failOnStatus(answer);
    return answer;
  }
}

/** Whatever breaks off a request is no answer; the signal knows best why. */
export function transportFailure(error: unknown, signal: AbortSignal): RouterError {
  if (error instanceof RouterError) return error;
  const cause: unknown = signal.aborted ? signal.reason : error;
  return new RouterError('offline', messageOf(cause) || 'network error', { cause });
}

/** What fetch says about a value that no header can hold would repeat the key. */
function bearer(key: string): string {
  if (!/^[\x21-\x7e]+$/.test(key)) throw new RouterError('invalid', 'The router key is damaged');
  return `Bearer ${key}`;
}
