import { lazy } from 'react';
import { fileExtension } from '../../../src/domain/files/file-names.ts';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Suspended } from '../../routes/lazy-views.tsx';
import { MermaidView } from '../diagrams/mermaid-view.tsx';
import { FramedFile } from './framed-file.tsx';
import { MarkdownDocument } from './markdown-document.tsx';
import { SvgView } from './svg-view.tsx';
import type { FileText } from './use-file-text.ts';
import type { DrawnKind } from './viewer-kinds.ts';

const CsvView = lazy(async () => ({ default: (await import('./csv-view.tsx')).CsvView }));

interface DrawnTextProps {
  readonly path: string;
  readonly kind: DrawnKind;
  readonly file: FileText;
  readonly hidden: boolean;
}

/** What the text of a file describes, with the edits that aren't saved yet. */
export function DrawnText({ path, kind, file, hidden }: DrawnTextProps) {
  const { text, content, contentVersion } = file;
  switch (kind) {
    case 'svg':
      return <SvgView path={path} text={text} content={content} />;
    case 'html':
      return <FramedFile path={path} kind="html" version={contentVersion} hidden={hidden} />;
    case 'markdown':
      return (
        <div className="viewer-page">
          <MarkdownDocument text={text} />
        </div>
      );
    case 'mermaid':
      return (
        <div className="viewer-scroll">
          <MermaidView code={text} />
        </div>
      );
    case 'csv':
      return (
        <Suspended fallback={<LoadingBox className="pane-empty" size={18} />}>
          <CsvView text={text} tsv={fileExtension(path) === 'tsv'} />
        </Suspended>
      );
  }
}
