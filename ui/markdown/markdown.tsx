import { useMemo } from 'react';
import { classNames } from '../kit/class-names.ts';
import { parseMarkdown } from './blocks.ts';
import { renderMarkdownBlock } from './markdown-block.tsx';
import { type MarkdownProps, WindowedMarkdown } from './windowed-markdown.tsx';

interface Props extends MarkdownProps {
  /** For long texts: draws only what is near the screen. */
  readonly windowed?: boolean;
}

/** What an agent writes, as elements of the page. Markup in it is shown as text. */
export function Markdown({ windowed = false, ...props }: Props) {
  return windowed ? <WindowedMarkdown {...props} /> : <WholeMarkdown {...props} />;
}

function WholeMarkdown({ source, className, document = false, renderCode }: MarkdownProps) {
  const blocks = useMemo(() => parseMarkdown(source), [source]);
  const options = { document, renderCode, windowed: false };
  return (
    <div className={classNames('md selectable', className)}>
      {blocks.map((block, index) => renderMarkdownBlock(block, index, options))}
    </div>
  );
}
