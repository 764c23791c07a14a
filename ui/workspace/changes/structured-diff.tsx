/** A difference line by line, with the numbers of both files. Only what is near the screen is coloured. */
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { highlightLanguageFor } from '../../../src/application/files/file-texts.ts';
import {
  type DiffBlock,
  diffBlocks,
  diffSize,
} from '../../../src/application/workspace/changes/diff-blocks.ts';
import type { FileDiff, NumberedLine } from '../../../src/domain/git/repository-changes.ts';
import { useT } from '../../app/use-t.ts';
import { useHighlighted } from '../../code/code-lines.tsx';
import { HIGHLIGHT_TEXT_MAX, highlightLines } from '../../code/highlight.ts';
import { WindowedList } from '../../kit/windowed-list.tsx';
import './structured-diff.css';

const WINDOWED_FROM = 4;
const SIGNS = { add: '+', del: '−', ctx: ' ' } as const;

interface Measures {
  readonly line: number;
  /** How many characters stand in a line before it wraps. */
  readonly columns: number;
}

export function StructuredDiff({ diff }: { readonly diff: FileDiff }) {
  const t = useT();
  const { path, hunks, truncated } = diff;
  const blocks = useMemo(() => diffBlocks(hunks), [hunks]);
  const digits = useMemo(() => highestNumber(hunks.at(-1)?.lines).toString().length, [hunks]);
  const language = diffSize(hunks) <= HIGHLIGHT_TEXT_MAX ? highlightLanguageFor(path) : null;
  const ruler = useRef<HTMLSpanElement>(null);
  const [measures, setMeasures] = useState<Measures | null>(null);

  // Before anything is drawn: rows whose heights are well guessed don't move while one scrolls.
  useLayoutEffect(() => {
    const { width, height } = ruler.current?.getBoundingClientRect() ?? { width: 0, height: 0 };
    const room = ruler.current?.parentElement?.clientWidth ?? 0;
    const gutter = 2 * digits + 5;
    setMeasures({
      line: height || 20,
      columns: width > 0 ? Math.max(8, Math.floor((room / width) * 10) - gutter) : 80,
    });
  }, [digits]);

  const renderBlock = useCallback(
    (block: DiffBlock) => <Block block={block} digits={digits} language={language} />,
    [digits, language],
  );
  const estimate = useCallback(
    (block: DiffBlock) => (measures ? heightOf(block, measures) : 0),
    [measures],
  );

  return (
    <div className="structured-diff highlighted" style={{ '--gutter-digits': digits }}>
      <span ref={ruler} className="diff-ruler" />
      {measures && (
        <WindowedList
          items={blocks}
          itemKey={blockId}
          renderItem={renderBlock}
          threshold={WINDOWED_FROM}
          estimate={estimate}
          // No more than the screen shows is drawn at first.
          eagerTail={0}
          selectablePlaceholder
          placeholder={plainBlock}
        />
      )}
      {truncated && <p className="diff-note">{t('changes.diffTruncated')}</p>}
    </div>
  );
}

interface BlockProps {
  readonly block: DiffBlock;
  readonly digits: number;
  readonly language: string | null;
}

function Block({ block: { header, lines, texts }, digits, language }: BlockProps) {
  const markup = useHighlighted(texts, language, highlightLines);
  return (
    <>
      {header !== null && <div className="diff-hunk">{header}</div>}
      {lines.map((line, index) => {
        const html = markup?.[index];
        return (
          <div
            key={index}
            className={`code-line diff-line is-${line.kind}`}
            data-numbers={numbersOf(line, digits)}
            data-sign={SIGNS[line.kind]}
            {...(html === undefined
              ? { children: line.text }
              : { dangerouslySetInnerHTML: { __html: html } })}
          />
        );
      })}
    </>
  );
}

function plainBlock(_: number, { header, texts }: DiffBlock) {
  return (
    <pre className="diff-plain">{(header === null ? texts : [header, ...texts]).join('\n')}</pre>
  );
}

function numbersOf({ oldNo, newNo }: NumberedLine, digits: number): string {
  const column = (number: number | null) => String(number ?? '').padStart(digits);
  return `${column(oldNo)} ${column(newNo)}`;
}

function highestNumber(lines: readonly NumberedLine[] = []): number {
  return lines.reduce((highest, { oldNo, newNo }) => Math.max(highest, oldNo ?? 0, newNo ?? 0), 0);
}

function heightOf({ header, texts }: DiffBlock, { line, columns }: Measures): number {
  const rows = texts.reduce((sum, text) => sum + Math.max(1, Math.ceil(text.length / columns)), 0);
  return (rows + (header === null ? 0 : 1)) * line;
}

function blockId({ id }: DiffBlock): string {
  return id;
}
