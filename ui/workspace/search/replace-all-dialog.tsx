import { useT } from '../../app/use-t.ts';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';

interface ReplaceAllDialogProps {
  readonly count: number;
  readonly files: number;
  readonly replacement: string;
  /** What was found is about to change: nobody can agree to it now. */
  readonly busy: boolean;
  readonly onConfirm: () => void;
  readonly onCancel: () => void;
}

export function ReplaceAllDialog({
  count,
  files,
  replacement,
  busy,
  onConfirm,
  onCancel,
}: ReplaceAllDialogProps) {
  const t = useT();
  return (
    <ConfirmDialog
      open
      title={t('files.search.replaceAllTitle')}
      confirmLabel={t('files.find.replaceAll')}
      confirmIcon="check"
      busy={busy}
      onConfirm={onConfirm}
      onCancel={onCancel}
    >
      {t('files.search.replaceAllHint', {
        count,
        files,
        replacement: replacement || t('files.search.nothing'),
      })}
    </ConfirmDialog>
  );
}
