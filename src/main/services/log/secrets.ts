/** The secrets that this process holds now, and how texts that leave it are freed of them. */
import { ROUTER_KEY_PREFIX } from '../../../shared/build-settings.ts';

const SECRET_REDACTION_MIN_LENGTH = 3;
/** The shortest beginning of a secret that counts as one still arriving. */
const PARTIAL_SECRET_MIN_LENGTH = 4;
const MASK = '***';
const ROUTER_KEY = new RegExp(`${ROUTER_KEY_PREFIX}_[A-Za-z0-9_-]{16,}`, 'g');

const SHARED_OWNER = {};
const ownersBySecret = new Map<string, Set<object>>();
let revision = 0;

/** Masks the secret until every owner has let it go; call it before the secret is first used. */
export function rememberSecret(secret: string, owner: object = SHARED_OWNER): void {
  if (secret.length < SECRET_REDACTION_MIN_LENGTH) return;
  const owners = ownersBySecret.get(secret);
  if (owners) {
    owners.add(owner);
    return;
  }
  ownersBySecret.set(secret, new Set([owner]));
  revision += 1;
}

export function forgetSecret(secret: string, owner: object = SHARED_OWNER): void {
  const owners = ownersBySecret.get(secret);
  if (!owners?.delete(owner) || owners.size > 0) return;
  ownersBySecret.delete(secret);
  revision += 1;
}

/** Moves whenever a text masked earlier may have to be masked again. */
export function secretRevision(): number {
  return revision;
}

/** Masks every live secret. `partial` also masks one that the end of a streaming text only begins. */
export function redactSecrets(
  text: string,
  extraSecrets: readonly string[] = [],
  partial = false,
): string {
  return redact(text, [...ownersBySecret.keys(), ...extraSecrets], partial);
}

export function redact(text: string, secrets: readonly string[], partial = false): string {
  const end = partial ? unfinishedSecretIn(text, secrets) : text.length;
  let masked = text.slice(0, end);
  // A secret that contains a shorter one has to go first, or its rest would stay.
  for (const secret of secrets.toSorted((a, b) => b.length - a.length)) {
    if (secret.length >= SECRET_REDACTION_MIN_LENGTH) masked = masked.replaceAll(secret, MASK);
  }
  if (end < text.length) masked += MASK;
  return masked.replace(ROUTER_KEY, `${ROUTER_KEY_PREFIX}_${MASK}`);
}

/** Where the text's end becomes the beginning of a secret; the text's length when it doesn't. */
function unfinishedSecretIn(text: string, secrets: readonly string[]): number {
  const start = text.length - Math.max(0, ...secrets.map(secret => beginningAtEnd(text, secret)));
  if (start === text.length) return start;
  // A whole secret that reaches into the beginning of another goes with it.
  const reaching = secrets
    .filter(secret => secret.length >= SECRET_REDACTION_MIN_LENGTH)
    .map(secret => text.indexOf(secret, Math.max(0, start - secret.length + 1)))
    .filter(at => at >= 0);
  return Math.min(start, ...reaching);
}

function beginningAtEnd(text: string, secret: string): number {
  const longest = Math.min(secret.length - 1, text.length);
  for (let length = longest; length >= PARTIAL_SECRET_MIN_LENGTH; length -= 1) {
    if (text.endsWith(secret.slice(0, length))) return length;
  }
  return 0;
}
