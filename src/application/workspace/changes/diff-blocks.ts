/** A difference in pieces that are small enough to be drawn one by one. */
import type { NumberedHunk, NumberedLine } from '../../../domain/git/repository-changes.ts';

const BLOCK_LINES = 64;

export interface DiffBlock {
  readonly id: string;
  /** Only of the first block of a hunk. */
  readonly header: string | null;
  readonly lines: readonly NumberedLine[];
  /** The same lines without their numbers. */
  readonly texts: readonly string[];
}

export function diffBlocks(hunks: readonly NumberedHunk[]): readonly DiffBlock[] {
  return hunks.flatMap(({ header, lines }, hunk) => {
    const blocks: DiffBlock[] = [];
    for (let first = 0; first === 0 || first < lines.length; first += BLOCK_LINES) {
      const own = lines.slice(first, first + BLOCK_LINES);
      blocks.push({
        id: `${hunk}:${first}`,
        header: first === 0 ? header : null,
        lines: own,
        texts: own.map(({ text }) => text),
      });
    }
    return blocks;
  });
}

/** In characters, with a line break for each line. */
export function diffSize(hunks: readonly NumberedHunk[]): number {
  return hunks.reduce(
    (sum, { lines }) => lines.reduce((size, { text }) => size + text.length + 1, sum),
    0,
  );
}
