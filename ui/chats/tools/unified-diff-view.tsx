import { useCallback, useMemo } from 'react';
import { HEADING_START } from '../../../src/domain/git/diff-headings.ts';
import { gutterStyle } from '../../code/code-lines.tsx';
import { SelectableText } from '../../markdown/selectable-text.tsx';
import type { TextChunk } from '../../markdown/text-chunks.ts';
import { type DiffLine, diffLines } from './diff-lines.ts';
import { OutputFrame, useFold } from './output-frame.tsx';
import './unified-diff-view.css';

const DIFF_PREVIEW_LINES = 40;

/** The changes to a file, line by line. */
export function UnifiedDiffView({ text }: { readonly text: string }) {
  const { lines, byOffset, highestNumber } = useMemo(() => readDiff(text), [text]);
  const fold = useFold('diff.all', lines.length, DIFF_PREVIEW_LINES);
  const shown = fold.hidden > 0 ? lines.slice(0, DIFF_PREVIEW_LINES).join('\n') : text;

  const renderChunk = useCallback(
    (chunk: TextChunk) => {
      let next = chunk.start;
      return chunk.text.split(/(?<=\n)/).map(piece => {
        const offset = next;
        next += piece.length;
        // A long line may have begun in the chunk before: its rest is still added or removed.
        const lineStart = offset === 0 ? 0 : text.lastIndexOf('\n', offset - 1) + 1;
        const line = byOffset.get(lineStart);
        return (
          <span
            key={offset}
            className={`code-line diff-line-${line?.kind}`}
            data-line={offset === lineStart ? line?.number : undefined}
          >
            {line?.kind === 'heading' && offset === lineStart ? <Heading line={piece} /> : piece}
          </span>
        );
      });
    },
    [text, byOffset],
  );

  return (
    <OutputFrame numbered fold={fold}>
      <div className="unified-diff" style={gutterStyle(highestNumber)}>
        <SelectableText text={shown} renderPlain={renderChunk} />
      </div>
    </OutputFrame>
  );
}

/** Its sign is not for people, but stays in the page: a selection is counted in the whole text. */
function Heading({ line }: { readonly line: string }) {
  return (
    <>
      <span hidden>{HEADING_START}</span>
      {line.slice(HEADING_START.length)}
    </>
  );
}

function readDiff(text: string) {
  const lines = text.replace(/\n$/, '').split('\n');
  const byOffset = new Map<number, DiffLine>();
  let offset = 0;
  let highestNumber = 0;
  for (const [index, line] of diffLines(lines).entries()) {
    byOffset.set(offset, line);
    offset += (lines[index]?.length ?? 0) + 1;
    highestNumber = Math.max(highestNumber, line.number ?? 0);
  }
  return { lines, byOffset, highestNumber };
}
