/** A file over the window, for whoever looks at a result without leaving the chat. */
import { useState } from 'react';
import type { FilePreview } from '../../../src/application/app/ui-state.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useShownPath } from '../../chats/parts/use-shown-path.ts';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { useDiscardGuard } from '../drafts/use-discard-guard.tsx';
import { FileViewer } from './file-viewer.tsx';
import './file-preview-dialog.css';

export default function FilePreviewDialog() {
  const app = useApp();
  const discard = useDiscardGuard();
  const preview = useStore(({ ui }) => ui.filePreview);
  /** The file stays to be seen while the dialog fades. */
  const [last, setLast] = useState<FilePreview | null>(preview);
  if (preview && preview !== last) setLast(preview);
  if (!last) return null;
  return (
    <>
      <Dialog
        open={preview !== null}
        size="xl"
        className="file-preview"
        title={lastSegment(last.path)}
        onClose={() => discard.guard([last.path], () => app.patchUi({ filePreview: null }))}
      >
        <PreviewedFile key={`${last.editing}:${last.path}`} {...last} />
      </Dialog>
      {discard.element}
    </>
  );
}

/** The task's own folder lies deep in the application's data: it goes by its name. */
function PreviewedFile({ path, editing }: FilePreview) {
  const t = useT();
  const { path: shown, inWorkFolder } = useShownPath(path);
  const workFolder = { path: path.slice(0, -shown.length - 1), label: t('workspace.workFolder') };
  return <FileViewer path={path} editing={editing} roots={inWorkFolder ? [workFolder] : []} />;
}
