import { type ReactNode, useCallback, useMemo } from 'react';
import { classNames } from '../kit/class-names.ts';
import { WindowedList } from '../kit/windowed-list.tsx';
import { copySelectionAsSource } from './copy-selection.ts';
import { type InlineRun, parseInline } from './inline.ts';
import { renderInline } from './render-inline.tsx';
import { chunkRuns, chunkText, type FormattedChunk, type TextChunk } from './text-chunks.ts';
import { TextPiece } from './text-piece.tsx';
import { linesOf } from './visible-text.ts';
import './selectable-text.css';

interface SelectableTextProps {
  readonly text: string;
  /** The text has Markdown's inline markers. */
  readonly formatted?: boolean;
  /** Line breaks are only those of the author's editor. */
  readonly document?: boolean;
  /** Draws a piece of plain text. */
  readonly renderPlain?: ((chunk: TextChunk) => ReactNode) | undefined;
  /** Where the text begins in a larger one that is copied as a whole. */
  readonly baseOffset?: number;
}

type Chunk = TextChunk | FormattedChunk;

const LINE_PX = 22;
const LINE_CHARACTERS = 80;
const LINE_BREAK: InlineRun = { text: '\n', marks: [] };

/** Text of any length, drawn only near the screen, that copies as it reads. */
export function SelectableText({
  text,
  formatted = false,
  document = false,
  renderPlain,
  baseOffset = 0,
}: SelectableTextProps) {
  const { text: copyText, chunks } = useMemo<{ text: string; chunks: readonly Chunk[] }>(
    () => (formatted ? chunkRuns(runsOf(text, document)) : { text, chunks: chunkText(text) }),
    [text, formatted, document],
  );
  const renderChunk = useCallback(
    (chunk: Chunk) => (
      <TextPiece start={baseOffset + chunk.start}>
        {'runs' in chunk ? renderInline(chunk.runs) : (renderPlain?.(chunk) ?? chunk.text)}
      </TextPiece>
    ),
    [baseOffset, renderPlain],
  );
  return (
    <span
      className={classNames('virtual-text', formatted && 'virtual-text-formatted')}
      onCopy={event => copySelectionAsSource(event, copyText, baseOffset)}
    >
      <WindowedList
        as="span"
        keepEnds
        items={chunks}
        itemKey={chunkStart}
        renderItem={renderChunk}
        itemText={textOfChunk}
        threshold={4}
        estimate={chunkHeight}
      />
    </span>
  );
}

function runsOf(text: string, document: boolean): readonly InlineRun[] {
  return linesOf(text, document).flatMap((line, index) => {
    const runs = parseInline(line);
    return index === 0 ? runs : [LINE_BREAK, ...runs];
  });
}

function chunkStart(chunk: Chunk): number {
  return chunk.start;
}

function textOfChunk({ text }: Chunk): string {
  return text;
}

function chunkHeight({ lines, text }: Chunk): number {
  return Math.max(lines, Math.ceil(text.length / LINE_CHARACTERS)) * LINE_PX;
}
