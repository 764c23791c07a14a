import { useResource } from '../app/use-resource.ts';
import { highlightCode } from './highlight.ts';
import './highlight.css';

interface HighlightedCodeBlockProps {
  readonly code: string;
  readonly language: string | null;
}

/** Code within a document. Its colours come after it, and stay while it changes. */
export function HighlightedCodeBlock({ code, language }: HighlightedCodeBlockProps) {
  const { value: html } = useResource(() => highlightCode(code, language), [code, language], {
    keep: true,
  });
  return (
    <pre className="md-code highlighted">
      {html === null ? <code>{code}</code> : <code dangerouslySetInnerHTML={{ __html: html }} />}
    </pre>
  );
}
