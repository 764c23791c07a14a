/** The line that says, in a difference of several files, what becomes of the file that follows. */

export interface DiffHeading {
  readonly path: string;
  /** Where the file goes; null when it is deleted. */
  readonly to?: string | null | undefined;
}

/** Begins like the header of a hunk, so that no line of a file can pass for it. */
export const HEADING_START = '@@ ';
const ARROW = ' → ';
const DELETED = `${ARROW}/dev/null`;

export function diffHeadingLine({ path, to }: DiffHeading): string {
  const fate = to === undefined ? '' : to === null ? DELETED : ARROW + to;
  // A name with a line break would bring lines of its own.
  return HEADING_START + (path + fate).replaceAll('\n', '\\n');
}

export function isDiffHeading(line: string): boolean {
  return line.startsWith(HEADING_START) && !line.startsWith(`${HEADING_START}-`);
}

/** Puts the deletions of a difference into words. */
export function withDeletionsWorded(diff: string, word: (path: string) => string): string {
  const worded = (line: string) =>
    isDiffHeading(line) && line.endsWith(DELETED)
      ? HEADING_START + word(line.slice(HEADING_START.length, -DELETED.length))
      : line;
  return diff.split('\n').map(worded).join('\n');
}
