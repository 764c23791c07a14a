/** Which files a search looks into, told by globs over paths relative to the workspace. */

/** The first group is what stands between two stars. */
const TOKEN = /(?<!\*)\*([^*]+)(?=\*(?!\*\/))|\*\*\/|\*\*|[*?]|[.+^${}()|[\]\\]/g;

const PATTERN_OF: Readonly<Record<string, string>> = {
  '**/': '(?:[^]*/)?',
  '**': '[^]*',
  '*': '[^/]*',
  '?': '[^/]',
};

export function splitGlobs(text: string): readonly string[] {
  return text
    .split(',')
    .map(glob => glob.trim())
    .filter(glob => glob !== '');
}

/** Null for a glob that names nothing. One that names a folder also matches all that is in it. */
export function compileGlob(glob: string): RegExp | null {
  const path = glob.replace(/^\.\//, '').replace(/\/$/, '');
  if (path === '') return null;
  // Repeated, they mean the same, but matching would take ever longer.
  const source = patternOf(path.replace(/(?:\*\*\/)+/g, '**/'));
  return new RegExp(`${path.includes('/') ? '^' : '(?:^|/)'}${source}(?:/|$)`, 'u');
}

function patternOf(glob: string): string {
  return glob.replace(TOKEN, (token, between: string | undefined) => {
    if (between === undefined) return PATTERN_OF[token] ?? `\\${token}`;
    // Where it stands first is as good as any other place; trying them all would take ever longer.
    const text = patternOf(between);
    return `(?:(?!${text})[^/])*${text}`;
  });
}

/** Without globs to include, everything that isn't excluded passes. */
export function fileFilter(include: string, exclude: string): (path: string) => boolean {
  const all = splitGlobs(include).length === 0;
  const included = patterns(include);
  const excluded = patterns(exclude);
  return path =>
    (all || included.some(pattern => pattern.test(path))) &&
    !excluded.some(pattern => pattern.test(path));
}

function patterns(globs: string): readonly RegExp[] {
  return splitGlobs(globs)
    .map(compileGlob)
    .filter(pattern => pattern !== null);
}
