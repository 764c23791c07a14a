import type { ReactNode } from 'react';
import { useT } from '../app/use-t.ts';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';

interface RemoveScheduleDialogProps {
  readonly name: string;
  readonly busy?: boolean;
  readonly disabled?: boolean;
  /** Stands in place of the question: what has to be settled first. */
  readonly obstacle?: ReactNode;
  readonly onConfirm: () => void;
  readonly onClose: () => void;
}

export function RemoveScheduleDialog(props: RemoveScheduleDialogProps) {
  const { name, obstacle, onConfirm, onClose, ...state } = props;
  const t = useT();
  return (
    <ConfirmDialog
      {...state}
      open
      title={t('common.delete')}
      confirmLabel={t('common.delete')}
      confirmIcon="trash"
      onConfirm={onConfirm}
      onCancel={onClose}
    >
      {obstacle ?? t('scheduled.removeText', { name })}
    </ConfirmDialog>
  );
}
