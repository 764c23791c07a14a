/** What each line of a unified diff says, and where it stands in its file. */
import { isDiffHeading } from '../../../src/domain/git/diff-headings.ts';

export interface DiffLine {
  /** A note is no line of the file: the file's name, or a remark on its last line break. */
  readonly kind: 'added' | 'removed' | 'unchanged' | 'heading' | 'hunk' | 'note';
  /** In the old file for a removed line, otherwise in the new one. */
  readonly number: number | undefined;
}

const HUNK_HEADER = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@/;

export function diffLines(lines: readonly string[]): readonly DiffLine[] {
  let inHunks = false;
  let next: { old: number; new: number } | undefined;
  return lines.map(line => {
    if (line.startsWith('@@')) {
      const [, oldStart, newStart] = HUNK_HEADER.exec(line) ?? [];
      inHunks = true;
      next = oldStart ? { old: Number(oldStart) || 1, new: Number(newStart) || 1 } : undefined;
      return { kind: isDiffHeading(line) ? 'heading' : 'hunk', number: undefined };
    }
    // Within hunks "---" is a removed line that began with two dashes, such as a comment in SQL.
    if (line.startsWith('\\') || (!inHunks && /^(?:---|\+\+\+)/.test(line))) {
      return { kind: 'note', number: undefined };
    }
    if (line.startsWith('+')) return { kind: 'added', number: next && next.new++ };
    if (line.startsWith('-')) return { kind: 'removed', number: next && next.old++ };
    if (next) next.old += 1;
    return { kind: 'unchanged', number: next && next.new++ };
  });
}
