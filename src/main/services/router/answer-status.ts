/** What the status of the router's answer means, and how long it asks to wait. */
import { isRecord } from '../../../shared/unknown-values.ts';
import { RouterError } from './router-error.ts';

/** Answers of a gateway whose router is away for the moment. */
export const TRANSIENT_STATUSES: ReadonlySet<number> = new Set([502, 503, 504]);

const RATE_LIMIT_WAIT = 60;
const TRANSIENT_WAIT = 1;

/** Fails for every answer that is no success. */
export async function failOnStatus(answer: Response): Promise<void> {
  if (answer.ok) return;
  const { status, headers } = answer;
  const message = await refusalOf(answer);
  if (status === 401) throw new RouterError('unauthenticated', message, { status });
  if (status === 429) {
    const retryAfterSec = retryAfterSeconds(headers, RATE_LIMIT_WAIT);
    throw new RouterError('rate-limited', message, { status, retryAfterSec });
  }
  if (TRANSIENT_STATUSES.has(status)) {
    const retryAfterSec = retryAfterSeconds(headers, TRANSIENT_WAIT);
    throw new RouterError('offline', message, { status, retryAfterSec });
  }
  throw new RouterError('http', message, { status });
}

/** The header holds seconds or a date. */
function retryAfterSeconds(headers: Headers, fallback: number): number {
  const value = headers.get('retry-after') ?? '';
  if (/^\d+$/.test(value)) {
    const seconds = Number(value);
    return Date.now() + seconds * 1000 > Number.MAX_SAFE_INTEGER ? fallback : seconds;
  }
  const date = /^[A-Za-z]{3}/.test(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(date) ? fallback : Math.max(0, Math.ceil((date - Date.now()) / 1000));
}

/** The status counts, whatever becomes of the body. */
async function refusalOf(answer: Response): Promise<string> {
  try {
    const body: unknown = await answer.json();
    const error = isRecord(body) && isRecord(body.error) ? body.error : {};
    if (typeof error.message === 'string') return error.message;
  } catch {}
  return `HTTP ${answer.status}`;
}
