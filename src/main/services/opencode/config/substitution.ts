/**
 * The engine replaces "{env:NAME}" by a variable and "{file:PATH}" by a file, anywhere in its
 * configuration. Only the router's key may get in this way.
 */
const REFERENCE_START = /\{(?=(?:env|file):)/g;
const ENV_REFERENCE = /\{env:([^}]*)\}/g;
const ROUTER_KEY = 'TARN_ROUTER_KEY';

export const ROUTER_KEY_REFERENCE = `{env:${ROUTER_KEY}}`;

/** The text reads the same, and nothing in it is replaced. */
export function breakSubstitution(text: string): string {
  return text.replace(REFERENCE_START, '{\u200B');
}

/** The reference that the text must not hold; null without one. */
export function substitutionIssue(text: string): string | null {
  if (text.includes('{file:')) return 'file substitution';
  const foreign = text.matchAll(ENV_REFERENCE).find(([, name]) => name !== ROUTER_KEY);
  return foreign ? `env reference ${foreign[1]}` : null;
}
