/** Lines of code beside their numbers. Long lines wrap: nothing hides beyond the edge. */
import { type CSSProperties, useEffect, useState } from 'react';
import type { highlightLines } from './highlight.ts';
import './code-lines.css';
import './highlight.css';

/** Makes room for the numbers of the lines inside the element. */
export function gutterStyle(highestNumber: number): CSSProperties {
  return { '--gutter-digits': String(highestNumber).length };
}

interface CodeLinesProps {
  /** Coloured anew whenever this is another list. */
  readonly lines: readonly string[];
  readonly firstLine: number;
  readonly language: string | null;
  readonly highlight: typeof highlightLines;
  /** Where the lines begin in the text that a selection is copied from. */
  readonly start?: number;
  /** The first line is the rest of one that has its number already. */
  readonly continuation?: boolean;
}

export function CodeLines({
  lines,
  firstLine,
  language,
  highlight,
  start = 0,
  continuation = false,
}: CodeLinesProps) {
  const markup = useHighlighted(lines, language, highlight);
  let next = start;
  return lines.map((line, index) => {
    const offset = next;
    next += line.length + 1;
    const html = markup?.[index];
    return (
      <span
        key={offset}
        className="code-line"
        data-line={continuation && index === 0 ? undefined : firstLine + index}
        data-text-start={offset}
        {...(html === undefined
          ? { children: line }
          : { dangerouslySetInnerHTML: { __html: html } })}
      />
    );
  });
}

/** Nothing until the markup of exactly these lines is there. */
export function useHighlighted(
  lines: readonly string[],
  language: string | null,
  highlight: typeof highlightLines,
): readonly string[] | undefined {
  const [done, setDone] = useState<{ lines: readonly string[]; markup: readonly string[] }>();
  useEffect(() => {
    if (language === null) return;
    let wanted = true;
    highlight(lines, language).then(
      markup => wanted && setDone({ lines, markup }),
      error => console.warn('code stays without colours:', error),
    );
    return () => {
      wanted = false;
    };
  }, [lines, language, highlight]);
  return done?.lines === lines ? done.markup : undefined;
}
