/** What the model router says when a request fails; the engine hands its answer on as it came. */
import { isRecord, recordOfJson } from '../../shared/unknown-values.ts';

/** Sent before the router gave its reasons a name. */
const LEGACY_UPSTREAM_MESSAGES: readonly string[] = [
  'Upstream rejected the request',
  'Invalid upstream stream',
  'Incomplete upstream response',
];

const FREE_QUOTA_EXHAUSTED = /^free token quota exhausted/i;

type Body = Readonly<Record<string, unknown>>;

/** The waits between the attempts of a network operation that is tried again. */
export const NETWORK_RETRY_DELAYS_MS: readonly number[] = [3000, 6000, 9000, 12_000, 15_000];

function routerErrorBody(text: string): Body | null {
  const answer = recordOfJson(text);
  return isRecord(answer?.error) ? answer.error : answer;
}

/** The message in the router's answer; any other text is a message itself. */
export function routerMessage(text: string): string {
  const message = routerErrorBody(text)?.message;
  return (typeof message === 'string' && message.trim()) || text;
}

function routerReason(text: string): string | null {
  const reason = metadataOf(routerErrorBody(text)).reason;
  return typeof reason === 'string' ? reason : null;
}

/** Whether the provider of the model failed, not the router. */
export function isUpstreamFailure(text: string): boolean {
  return (
    routerReason(text) === 'upstream_failure' ||
    LEGACY_UPSTREAM_MESSAGES.includes(routerMessage(text).trim())
  );
}

/** Whether the free quota is used up, and until when, as far as the answer tells. */
export function freeQuotaExhaustedIn(text: string): { readonly resetsAt: string | null } | null {
  const trimmed = text.trim();
  const { reason, resets_at: resetsAt } = metadataOf(routerErrorBody(trimmed));
  if (reason === 'free_quota_exhausted') return { resetsAt: instantOf(resetsAt) };
  return FREE_QUOTA_EXHAUSTED.test(routerMessage(trimmed)) ? { resetsAt: null } : null;
}

/** The code that tells of it, with the moment as the router sent it. */
export function freeQuotaErrorText(resetsAt: string | null): string {
  return resetsAt === null ? 'free-quota-exhausted' : `free-quota-exhausted ${resetsAt}`;
}

/** The text, when it is a moment in time. */
export function instantOf(value: unknown): string | null {
  return typeof value === 'string' && Number.isFinite(Date.parse(value)) ? value : null;
}

function metadataOf(body: Body | null): Body {
  return isRecord(body?.metadata) ? body.metadata : {};
}
