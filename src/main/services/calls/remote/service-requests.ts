/** The requests to a transcription service, and what becomes of their answers. */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import { withoutTrailing } from '../../../../shared/plain-text.ts';
import { TARN_CLIENT_HEADER } from '../../../../shared/tarn-client.ts';
import { recordOfJson } from '../../../../shared/unknown-values.ts';

const JOBS = '/v1/transcription/jobs';

/** The message is a code of ours, or the service's own. */
export class RemoteTranscriptionError extends Error {
  readonly code: string;
  /** Of the answer; 0 where there was none. */
  readonly status: number;

  constructor(code: string, status = 0) {
    super(code);
    this.code = code;
    this.status = status;
  }
}

/** The service can't be had now; it may have said for how long. */
export class TryAgain extends Error {
  readonly waitMs: number | null;

  constructor(waitMs: number | null) {
    super('service-busy');
    this.waitMs = waitMs;
  }
}

/** The service knows no such job. */
export class JobGone extends Error {}

export interface ServiceRequestsOptions {
  readonly baseUrl: string;
  /** The router key, as the service knows the user. */
  readonly key: () => string | undefined;
  readonly userAgent?: string;
  readonly client?: () => string;
}

interface Limits {
  readonly timeoutMs: number;
  readonly signal: AbortSignal;
}

export type ServiceAnswer = Readonly<Record<string, unknown>>;

export class ServiceRequests {
  readonly #options: ServiceRequestsOptions;
  readonly #base: string;

  constructor(options: ServiceRequestsOptions) {
    this.#options = options;
    this.#base = withoutTrailing(options.baseUrl, /\//);
  }

  find(key: string, limits: Limits): Promise<ServiceAnswer> {
    return this.#request('GET', `${JOBS}?key=${encodeURIComponent(key)}`, limits);
  }

  read(jobId: string, limits: Limits): Promise<ServiceAnswer> {
    return this.#request('GET', `${JOBS}/${encodeURIComponent(jobId)}`, limits);
  }

  async remove(jobId: string, limits: Limits): Promise<void> {
    await this.#request('DELETE', `${JOBS}/${encodeURIComponent(jobId)}`, limits);
  }

  /** The recording is read as it is sent. */
  async create(key: string, file: string, limits: Limits): Promise<ServiceAnswer> {
    const { size } = await stat(file);
    const content = createReadStream(file);
    try {
      return await this.#request('POST', JOBS, limits, {
        headers: {
          'Content-Type': 'audio/wav',
          'Content-Length': String(size),
          'Idempotency-Key': key,
        },
        body: Readable.toWeb(content) as ReadableStream,
        duplex: 'half',
      });
    } finally {
      content.destroy();
    }
  }

  async #request(
    method: 'GET' | 'POST' | 'DELETE',
    path: string,
    { timeoutMs, signal }: Limits,
    { headers, ...upload }: RequestInit & { readonly duplex?: 'half' } = {},
  ): Promise<ServiceAnswer> {
    const { key: keyOf, userAgent = 'TarnVerdal', client } = this.#options;
    const key = keyOf();
    if (key === undefined) throw refused('server-auth', 401);
    try {
      const response = await fetch(`${this.#base}${path}`, {
        method,
        ...upload,
        headers: {
          Authorization: `Bearer ${key}`,
          Accept: 'application/json',
          'User-Agent': userAgent,
          ...(client && { [TARN_CLIENT_HEADER]: client() }),
          ...headers,
        },
        // Its key belongs to this service, and to nobody to whom it may point.
        redirect: 'error',
        signal: AbortSignal.any([signal, AbortSignal.timeout(timeoutMs)]),
      });
      return await answerOf(response, method);
    } catch (error) {
      signal.throwIfAborted();
      if (error instanceof RemoteTranscriptionError || error instanceof TryAgain) throw error;
      throw error instanceof JobGone ? error : new TryAgain(null);
    }
  }
}

async function answerOf(response: Response, method: string): Promise<ServiceAnswer> {
  const { status, ok, headers } = response;
  if (ok && method !== 'DELETE') {
    return recordOfJson(await response.text()) ?? fail('remote-invalid', status);
  }
  await response.body?.cancel();
  if (ok) return {};
  if ([429, 502, 503, 504].includes(status)) {
    const seconds = Number(headers.get('Retry-After'));
    throw new TryAgain(seconds > 0 ? seconds * 1000 : null);
  }
  if (status === 404 && method === 'GET') throw new JobGone();
  if (status === 401 || status === 403) return fail('server-auth', status);
  if (status === 402) return fail('server-balance', status);
  return fail(status === 413 ? 'remote-too-large' : 'remote-failed', status);
}

function refused(code: TranscriptionError, status: number): RemoteTranscriptionError {
  return new RemoteTranscriptionError(code, status);
}

function fail(code: TranscriptionError, status: number): never {
  throw refused(code, status);
}
