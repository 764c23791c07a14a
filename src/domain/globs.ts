/** Which files a search looks into, told by globs over paths relative to the workspace. */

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
  const source = path
    // Repeated, they mean the same, but matching would take ever longer.
    .replace(/(?:\*\*\/)+/g, '**/')
    .replace(/\*\*\/|\*\*|[*?]|[.+^${}()|[\]\\]/g, token => PATTERN_OF[token] ?? `\\${token}`);
  return new RegExp(`${path.includes('/') ? '^' : '(?:^|/)'}${source}(?:/|$)`, 'u');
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
