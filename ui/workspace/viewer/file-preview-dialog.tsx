/** A file over the window, for whoever looks at a result without leaving the chat. */
import { useState } from 'react';
import type { FilePreview } from '../../../src/application/app/ui-state.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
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
  const { path, editing } = last;
  return (
    <>
      <Dialog
        open={preview !== null}
        size="xl"
        className="file-preview"
        title={lastSegment(path)}
        onClose={() => discard.guard([path], () => app.patchUi({ filePreview: null }))}
      >
        <FileViewer key={`${editing}:${path}`} path={path} editing={editing} />
      </Dialog>
      {discard.element}
    </>
  );
}
