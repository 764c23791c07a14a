import { lazy } from 'react';
import { formatBytes } from '../../../src/application/texts/formats.ts';
import { fileExtension, lastSegment } from '../../../src/domain/files/file-names.ts';
import { useT } from '../../app/use-t.ts';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Suspended } from '../../routes/lazy-views.tsx';
import { MermaidView } from '../diagrams/mermaid-view.tsx';
import { svgAddress } from '../diagrams/svg-address.ts';
import { FramedFile } from './framed-file.tsx';
import { MarkdownDocument } from './markdown-document.tsx';
import { Picture } from './picture.tsx';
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
      if (content?.kind === 'text' && content.truncated) return <CutDrawing size={content.size} />;
      return <Picture address={svgAddress(text)} name={lastSegment(path)} />;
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

function CutDrawing({ size }: { readonly size: number }) {
  const t = useT();
  return (
    <PaneEmpty
      icon="fileImage"
      title={t('files.unreadable')}
      hint={formatBytes(size, t.language)}
    />
  );
}
