/** An office document, as the application's document tools have drawn or read it. */
import { type ReactNode, useEffect, useState } from 'react';
import { documentToolsErrorText } from '../../../src/application/texts/document-error-texts.ts';
import type { DocumentPreview, NoPreview } from '../../../src/domain/documents/document-preview.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { useShownFile } from '../../files/use-shown-file.ts';
import { Button } from '../../kit/button.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { PDF_VIEW } from './framed-file.tsx';
import { Picture } from './picture.tsx';
import { SheetsPreviewView } from './sheets-preview-view.tsx';
import { OpenElsewhere, Unreadable } from './unreadable.tsx';
import { useWhenShownAgain } from './use-when-shown-again.ts';

const DOCUMENT_PREVIEW_POLL_MS = 5000;

interface DocumentPreviewViewProps {
  readonly path: string;
  /** Another number asks again; of a file that is the same, the preview stays. */
  readonly version: number;
  readonly hidden: boolean;
}

export function DocumentPreviewView({ path, version, hidden }: DocumentPreviewViewProps) {
  const { ports } = useApp();
  const answer = useResource(() => ports.files.documentPreview(path), [ports, path, version], {
    keep: true,
    scope: path,
    paused: hidden,
    reuseOnResume: true,
  });
  const { value: preview, error, loading, reload } = answer;
  /** The picture or its address didn't come. */
  const [lost, setLost] = useState<DocumentPreview>();
  const file = useShownFile(
    preview && 'url' in preview ? preview.url : null,
    preview?.kind === 'pdf' ? 'application/pdf' : undefined,
  );
  const isPreparing = preview?.kind === 'none' && preview.reason === 'preparing';

  useEffect(() => {
    if (!isPreparing || hidden || loading) return;
    const timer = setTimeout(reload, DOCUMENT_PREVIEW_POLL_MS);
    return () => clearTimeout(timer);
  }, [isPreparing, hidden, loading, reload]);
  useWhenShownAgain(hidden, () => {
    if (error || (preview && mayRecover(preview))) reload();
  });

  if (error || (preview && preview === lost)) {
    return <Unreadable path={path} busy={loading} retry={reload} />;
  }
  if (file.failed) return <Unreadable path={path} retry={file.reload} />;
  if (!preview || ('url' in preview && !file.address)) {
    return <LoadingBox className="pane-empty" size={18} />;
  }
  const actions = <OpenElsewhere path={path} />;
  const frame = { className: 'viewer-frame', title: lastSegment(path) };
  switch (preview.kind) {
    case 'pdf':
      return <iframe {...frame} src={`${file.address}${PDF_VIEW}`} referrerPolicy="no-referrer" />;
    case 'html':
      // Whatever the document holds, nothing in it may run.
      return <iframe {...frame} src={file.address ?? ''} referrerPolicy="no-referrer" sandbox="" />;
    case 'image':
      return (
        <DrawnDocument isThumbnail={preview.note === 'thumbnail'}>
          <Picture
            address={file.address ?? ''}
            name={lastSegment(path)}
            onError={() => setLost(preview)}
          />
        </DrawnDocument>
      );
    case 'sheet':
      return <SheetsPreviewView preview={preview} actions={actions} />;
    case 'none':
      return (
        <NothingToShow preview={preview} busy={loading} retry={reload}>
          {actions}
        </NothingToShow>
      );
  }
}

interface DrawnDocumentProps {
  readonly isThumbnail: boolean;
  readonly children: ReactNode;
}

function DrawnDocument({ isThumbnail, children }: DrawnDocumentProps) {
  const t = useT();
  return (
    <div className="viewer-noted">
      {isThumbnail && <p className="viewer-note">{t('files.document.thumbnail')}</p>}
      {children}
    </div>
  );
}

interface NothingToShowProps {
  readonly preview: NoPreview;
  readonly busy: boolean;
  readonly retry: () => void;
  readonly children: ReactNode;
}

function NothingToShow({ preview, busy, retry, children }: NothingToShowProps) {
  const t = useT();
  const { reason, detail } = preview;
  const why = detail && reason === 'unavailable' ? documentToolsErrorText(t, detail) : detail;
  if (reason === 'preparing') {
    return (
      <PaneEmpty
        icon="fileText"
        title={t('files.document.preparing')}
        hint={t('files.document.preparingHint')}
      >
        <Spinner size={18} />
      </PaneEmpty>
    );
  }
  return (
    <PaneEmpty
      icon={reason === 'unsupported' ? 'fileText' : 'alertCircle'}
      title={t(`files.document.${reason}`)}
      hint={why && <span className="selectable viewer-detail">{why}</span>}
    >
      <div className="viewer-actions">
        {mayRecover(preview) && (
          <Button icon="refresh" busy={busy} onClick={retry}>
            {t('common.retry')}
          </Button>
        )}
        {children}
      </div>
    </PaneEmpty>
  );
}

function mayRecover(preview: DocumentPreview): boolean {
  return (
    preview.kind === 'none' && (preview.reason === 'failed' || preview.reason === 'unavailable')
  );
}
