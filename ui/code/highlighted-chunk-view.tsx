import { useCallback, useMemo } from 'react';
import { WindowedList } from '../kit/windowed-list.tsx';
import { copySelectionAsSource } from '../markdown/copy-selection.ts';
import { chunkText } from '../markdown/text-chunks.ts';
import { CodeLines, gutterStyle } from './code-lines.tsx';
import { highlightLines } from './highlight.ts';

interface HighlightedChunkViewProps {
  readonly text: string;
  readonly firstLine: number;
  readonly language: string | null;
}

interface CodeChunk {
  readonly start: number;
  readonly lines: readonly string[];
  readonly firstLine: number;
  readonly continuation: boolean;
  readonly height: number;
}

const LINE_PX = 20;
const LINE_CHARACTERS = 80;

/** Code of any length: only what is near the screen is drawn and coloured, and all of it copies. */
export function HighlightedChunkView({ text, firstLine, language }: HighlightedChunkViewProps) {
  const chunks = useMemo(() => codeChunks(text, firstLine), [text, firstLine]);
  const renderChunk = useCallback(
    ({ height: _, ...chunk }: CodeChunk) => (
      <CodeLines {...chunk} language={language} highlight={highlightLines} />
    ),
    [language],
  );
  const last = chunks.at(-1);
  return (
    <div
      className="selectable"
      style={gutterStyle(last ? last.firstLine + last.lines.length - 1 : firstLine)}
      onCopy={event => copySelectionAsSource(event, text)}
    >
      <WindowedList
        keepEnds
        items={chunks}
        itemKey={chunkStart}
        renderItem={renderChunk}
        itemText={textOfChunk}
        threshold={0}
        estimate={chunkHeight}
      />
    </div>
  );
}

function codeChunks(whole: string, firstLine: number): readonly CodeChunk[] {
  let next = firstLine;
  return chunkText(whole).map(({ start, text, lines }) => {
    const chunk = {
      start,
      lines: text.split('\n', lines),
      firstLine: next,
      continuation: start > 0 && whole[start - 1] !== '\n',
      height: Math.max(lines, Math.ceil(text.length / LINE_CHARACTERS)) * LINE_PX,
    };
    next += text.endsWith('\n') ? lines : lines - 1;
    return chunk;
  });
}

function chunkStart({ start }: CodeChunk): number {
  return start;
}

function textOfChunk({ lines }: CodeChunk): string {
  return lines.join('\n');
}

function chunkHeight({ height }: CodeChunk): number {
  return height;
}
