import type { ReactNode } from 'react';
import { HighlightedCodeBlock } from '../../code/highlighted-code-block.tsx';
import { Markdown } from '../../markdown/markdown.tsx';
import { MermaidView } from '../diagrams/mermaid-view.tsx';

/** A Markdown file as a page to read, with its code coloured and its diagrams drawn. */
export function MarkdownDocument({ text }: { readonly text: string }) {
  return <Markdown windowed document source={text} className="document" renderCode={renderCode} />;
}

function renderCode(language: string, code: string, key: number): ReactNode {
  return language.toLowerCase() === 'mermaid' ? (
    <MermaidView key={key} inline code={code} />
  ) : (
    <HighlightedCodeBlock key={key} code={code} language={language || null} />
  );
}
