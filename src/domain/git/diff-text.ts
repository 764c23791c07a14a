/** How the changes of a repository read in the message that asks the agent for a review. */

export const DIFF_TEXT_LIMIT = 40_000;
export const DIFF_TRUNCATED_MARK = '… (diff truncated)';

export interface FileDiffHunk {
  readonly header: string;
  readonly lines: readonly {
    readonly kind: 'add' | 'del' | 'ctx';
    readonly text: string;
  }[];
}

const SIGNS = { add: '+', del: '-', ctx: ' ' } as const;

export function diffFileHeader(path: string): string {
  return `diff -- a/${path} b/${path}`;
}

export function diffFileLines(hunks: readonly FileDiffHunk[]): readonly string[] {
  return hunks.flatMap(({ header, lines }) => [
    header,
    ...lines.map(({ kind, text }) => SIGNS[kind] + text),
  ]);
}
