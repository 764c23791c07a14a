import { useState } from 'react';
import type { FileTreeEntry } from '../../../src/application/workspace/file-tree.ts';
import { isRemoteWorkspacePath } from '../../../src/domain/servers/remote-workspace-path.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import type { EntryChanges } from './use-entry-changes.tsx';

interface DeleteDialogProps {
  readonly row: FileTreeEntry;
  readonly changes: EntryChanges;
  readonly onClose: () => void;
}

export function DeleteDialog({ row: { path, entry }, changes, onClose }: DeleteDialogProps) {
  const t = useT();
  const { localPlace } = useCapabilities();
  const [busy, setBusy] = useState(false);
  // Edits that are made later were not asked about, and stay.
  const [drafts] = useState(() => changes.draftsIn(path));
  const isFolder = entry.kind === 'dir';
  const hasTrash = localPlace && !isRemoteWorkspacePath(path);
  const hint = hasTrash
    ? t(isFolder ? 'files.trashFolderHint' : 'files.trashHint', { name: entry.name })
    : t(isFolder ? 'files.deleteFolderForGoodHint' : 'files.deleteForGoodHint', {
        name: entry.name,
      });
  return (
    <ConfirmDialog
      open
      title={t(isFolder ? 'files.deleteFolderTitle' : 'files.deleteFileTitle')}
      confirmLabel={t(hasTrash ? 'files.moveToTrash' : 'files.deleteForGood')}
      busy={busy}
      onCancel={onClose}
      onConfirm={async () => {
        setBusy(true);
        await changes.remove(path, drafts);
        onClose();
      }}
    >
      {hint}
      {drafts.names.length > 0 &&
        ` ${t('files.changeDraftHint', { name: drafts.names.join(', ') })}`}
    </ConfirmDialog>
  );
}
