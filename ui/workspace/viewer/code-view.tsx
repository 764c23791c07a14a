import { highlightLanguageFor } from '../../../src/application/files/file-texts.ts';
import { HighlightedChunkView } from '../../code/highlighted-chunk-view.tsx';

interface CodeViewProps {
  readonly path: string;
  readonly code: string;
}

/** A text that can only be read: of a large file there is no more than its beginning. */
export function CodeView({ path, code }: CodeViewProps) {
  return (
    <div className="viewer-code">
      <HighlightedChunkView text={code} firstLine={1} language={highlightLanguageFor(path)} />
    </div>
  );
}
