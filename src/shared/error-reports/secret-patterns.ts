/**
 * What secrets and personal data look like in a text. Texts may be hostile: every pattern takes
 * time that grows with the text's length alone. Some do so by matching also the beginning of what
 * turns out to be harmless, which is then left as it is; a search never starts twice in one word.
 */
import { ROUTER_KEY_PREFIX } from '../build-settings.ts';

export const REDACTED = '[redacted]';
const REDACTED_EMAIL = '[email]';

/** The second item says what replaces a match, given it and its first group. */
type Redaction = readonly [
  pattern: RegExp,
  replacement: (match: string, group: string | undefined) => string,
];

const redacted = () => REDACTED;

/** The part of an address before its query stays: it tells where a request failed. */
const ADDRESS_QUERY: Redaction = [
  /\b(?:https?|wss?):\/\/[^\s?#"'<>]*(\?[^\s#"'<>]+)?/gi,
  (match, query) => (query ? `${match.slice(0, -query.length)}?${REDACTED}` : match),
];

const SIGNED_WEB_TOKEN: Redaction = [
  /\beyJ[\w-]{8,}(\.[\w-]{8,}\.[\w-]{8,})?/g,
  (match, claims) => (claims ? REDACTED : match),
];

/** A server may have a password without a user. */
const ADDRESS_CREDENTIALS: Redaction = [
  /(?<=\b[a-z][a-z0-9+.-]*:\/\/)[^/\s:@]*:[^/\s@]+@/gi,
  () => `${REDACTED}@`,
];

/** As people, environments (`DB_PASSWORD=…`) and JSON, also within a text of JSON, write them. */
const NAMED_SECRET: Redaction = [
  new RegExp(
    [
      /(?<![a-z0-9])/,
      /(?:api[_-]?key|(?:access|refresh)[_-]?token|client[_-]?secret|secret|password|passwd|pwd|token)\b/,
      /(?:\\*["'])?\s*[:=]+\s*(?:\\*["'])?/,
      // Between quotes a secret may be a whole sentence.
      /(?:\[redacted\]|(?<=")[^"\r\n]{6,}|(?<=')[^'\r\n]{6,}|[^\s"',;)}\]&]{6,})/,
    ]
      .map(({ source }) => source)
      .join(''),
    'gi',
  ),
  redacted,
];

const EMAIL: Redaction = [
  /[\w.%+-]+(@(?:[a-z0-9-]+\.)+[a-z]{2,})?/gi,
  (match, domain) => (domain ? REDACTED_EMAIL : match),
];

/** The keys and tokens of services in the forms that these publish. */
const SERVICE_KEYS: readonly RegExp[] = [
  /\b[spr]k(?:-|_(?:live|test)_)[\w-]{16,}/g,
  /\bgh[pousr]_[A-Za-z0-9]{16,}/g,
  /\bgithub_pat_\w{20,}/g,
  /\bgl(?:pat|oas|dt|rt|cbt|ptt|ft|imt|agent|wt|soat|ffct)-[\w-]{16,}/g,
  /\bxox[a-eprs]-[A-Za-z0-9-]{10,}/g,
  /\b(?:AKIA|ASIA)[0-9A-Z]{16}\b/g,
  /\b(?:bearer|basic|token)\s+[\w.~+/=-]{12,}/gi,
  new RegExp(`\\b${ROUTER_KEY_PREFIX}_[\\w-]{16,}`, 'g'),
];

const REDACTIONS: readonly Redaction[] = [
  ADDRESS_QUERY,
  SIGNED_WEB_TOKEN,
  ...SERVICE_KEYS.map((pattern): Redaction => [pattern, redacted]),
  ADDRESS_CREDENTIALS,
  NAMED_SECRET,
  EMAIL,
];

export function redactPatterns(text: string): string {
  return REDACTIONS.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement),
    text,
  );
}
