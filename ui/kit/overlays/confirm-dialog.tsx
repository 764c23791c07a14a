import type { ReactNode } from 'react';
import { useT } from '../../app/use-t.ts';
import { Button } from '../button.tsx';
import type { IconName } from '../icon-paths.ts';
import { Dialog } from './dialog.tsx';

interface ConfirmDialogProps {
  readonly open: boolean;
  readonly title: ReactNode;
  /** The question. */
  readonly children: ReactNode;
  readonly confirmLabel: string;
  readonly confirmIcon?: IconName | undefined;
  /** What was confirmed is being done: there is no way back now. */
  readonly busy?: boolean;
  readonly disabled?: boolean;
  readonly onConfirm: () => void;
  readonly onCancel: () => void;
}

/** Asks before something that can't be undone. The safe answer has the focus. */
export function ConfirmDialog({
  open,
  title,
  children,
  confirmLabel,
  confirmIcon,
  busy = false,
  disabled = false,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const t = useT();
  const cancel = () => {
    if (!busy) onCancel();
  };
  return (
    <Dialog
      open={open}
      onClose={cancel}
      title={title}
      size="sm"
      footer={
        <>
          <Button data-autofocus="" disabled={busy} onClick={cancel}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="danger"
            icon={confirmIcon}
            busy={busy}
            disabled={disabled}
            onClick={onConfirm}
          >
            {confirmLabel}
          </Button>
        </>
      }
    >
      {children}
    </Dialog>
  );
}
