const DEFAULT = '  ';

/** How the file sets its lines in, so that the Tab key does the same. */
export function indentOf(text: string): string {
  const [, first] = /(?:^|\n)(\t|(?: {2}){1,4})(?=[^\s*])/.exec(text) ?? [];
  return first ?? DEFAULT;
}
