/** The text of a file, or what it describes. */
import { lazy } from 'react';
import { formatBytes } from '../../../src/application/texts/formats.ts';
import { isWholeText } from '../../../src/domain/files/file-listings.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useT } from '../../app/use-t.ts';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Suspended } from '../../routes/lazy-views.tsx';
import type { RevealedLine } from '../editor/code-editor.tsx';
import { CodeView } from './code-view.tsx';
import { DrawnText } from './drawn-text.tsx';
import { Unreadable } from './unreadable.tsx';
import type { FileText } from './use-file-text.ts';
import type { DrawnKind } from './viewer-kinds.ts';

const CodeEditor = lazy(async () => ({
  default: (await import('../editor/code-editor.tsx')).CodeEditor,
}));

interface TextBodyProps {
  readonly path: string;
  readonly file: FileText;
  readonly hidden: boolean;
  /** Null shows the text itself. */
  readonly drawn: DrawnKind | null;
  readonly searchRequest: number;
  readonly reveal: RevealedLine | undefined;
}

export function TextBody({ path, file, hidden, drawn, searchRequest, reveal }: TextBodyProps) {
  const t = useT();
  const { content } = file;
  const loading = <LoadingBox className="pane-empty" size={18} />;
  if (file.failed) return <Unreadable path={path} retry={file.reload} />;
  if (!content) return loading;
  if (content.kind === 'binary') {
    const size = formatBytes(content.size, t.language);
    return <PaneEmpty icon="file" title={t('files.binary')} hint={size} />;
  }
  if (drawn) return <DrawnText path={path} kind={drawn} file={file} hidden={hidden} />;
  if (!isWholeText(content)) return <CodeView path={path} code={file.text} />;
  const name = lastSegment(path);
  return (
    <Suspended fallback={loading}>
      <CodeEditor
        value={file.text}
        fileName={name}
        label={t('files.editorLabel', { name })}
        readOnly={file.readOnly}
        onChange={file.change}
        onSave={file.save}
        searchRequest={searchRequest}
        reveal={reveal}
      />
    </Suspended>
  );
}
