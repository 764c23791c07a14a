/** Frees a text of an error report of secrets, e-mail addresses and the user's name in paths. */
import { cutText, escapeRegExp, withoutTrailing } from '../plain-text.ts';
import { REDACTED, redactPatterns } from './secret-patterns.ts';

const MAX_STRING_LENGTH = 8192;
/** How far behind the cut a secret is still recognised that began before it. */
const LOOK_AHEAD = 2048;
/** A shorter path is the root of a drive, which stands in far too many texts. */
const HOME_DIR_MIN = 3;

export interface ScrubContext {
  readonly homeDir?: string | undefined;
}

export function scrubText(text: string, context: ScrubContext): string {
  const scrubbed = redact(text.slice(0, MAX_STRING_LENGTH + LOOK_AHEAD), context);
  if (text.length <= MAX_STRING_LENGTH) return scrubbed;
  // Half a secret no longer looks like one. What both agree on holds none.
  const cut = redact(cutText(text, MAX_STRING_LENGTH), context);
  return `${commonStart(cut, scrubbed)}…`;
}

/** Keeps of an address where it leads, not who went there or what they sent. */
export function scrubUrl(text: string, context: ScrubContext): string {
  const url = URL.parse(text);
  if (!url) return scrubText(withoutQuery(text), context);
  const query = url.search === '' ? '' : `?${REDACTED}`;
  url.username = '';
  url.password = '';
  url.search = '';
  url.hash = '';
  return scrubText(url.href + query, context);
}

function withoutQuery(text: string): string {
  const end = text.search(/[?#]/);
  if (end < 0) return text;
  return text.slice(0, end) + (text[end] === '?' ? `?${REDACTED}` : '');
}

function redact(text: string, { homeDir }: ScrubContext): string {
  const patterns = homeDir ? homeDirPatterns(homeDir) : [];
  return redactPatterns(patterns.reduce((rest, pattern) => rest.replace(pattern, '~'), text));
}

let known: { readonly homeDir: string; readonly patterns: readonly RegExp[] } | undefined;

function homeDirPatterns(homeDir: string): readonly RegExp[] {
  if (known?.homeDir !== homeDir) known = { homeDir, patterns: compileHomeDirPatterns(homeDir) };
  return known.patterns;
}

/** Finds the home folder however a text writes it. */
export function compileHomeDirPatterns(homeDir: string): readonly RegExp[] {
  const path = withoutTrailing(homeDir, /[\\/]/);
  if (path.length < HOME_DIR_MIN) return [];
  const forward = path.replaceAll('\\', '/');
  const variants = new Set([path, forward, path.replaceAll('/', '\\'), ...addressForm(forward)]);
  return [...variants].map(variant => {
    // JSON doubles a backslash, and JSON within JSON once more.
    const source = escapeRegExp(variant).replaceAll('\\\\', '\\\\{1,4}');
    return new RegExp(source, 'gi');
  });
}

/** A path with half a character has none. */
function addressForm(path: string): readonly string[] {
  if (!path.isWellFormed()) return [];
  return [encodeURI(path).replaceAll('?', '%3F').replaceAll('#', '%23')];
}

function commonStart(one: string, other: string): string {
  let end = 0;
  while (end < one.length && one[end] === other[end]) end += 1;
  return cutText(one, end);
}
