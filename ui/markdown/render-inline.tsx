import { Fragment, type ReactNode } from 'react';
import { Formula } from './formula.tsx';
import { type InlineMark, type InlineRun, parseInline } from './inline.ts';

export function renderInline(runs: readonly InlineRun[]): ReactNode {
  return runs.map(({ text, marks }, index) => (
    <Fragment key={index}>{marks.reduceRight<ReactNode>(marked, text)}</Fragment>
  ));
}

export function renderInlineLine(line: string): ReactNode {
  return renderInline(parseInline(line));
}

export function renderInlineLines(text: string): ReactNode {
  return text.split('\n').map((line, index) => (
    <Fragment key={index}>
      {index > 0 && <br />}
      {renderInlineLine(line)}
    </Fragment>
  ));
}

function marked(content: ReactNode, mark: InlineMark): ReactNode {
  switch (mark.kind) {
    case 'code':
      return <code>{content}</code>;
    case 'formula':
      return <Formula>{content}</Formula>;
    case 'box':
    case 'ticked':
      // Its signs stay there for who copies or hears the text.
      return <span className={`md-box is-${mark.kind}`}>{content}</span>;
    case 'strong':
      return <strong>{content}</strong>;
    case 'em':
      return <em>{content}</em>;
    case 'link':
      return (
        <a href={mark.href} target="_blank" rel="noreferrer noopener">
          {content}
        </a>
      );
  }
}
