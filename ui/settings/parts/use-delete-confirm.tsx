import { type ReactNode, useState } from 'react';
import { useT } from '../../app/use-t.ts';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';

interface PendingDeletion {
  readonly label: string;
  readonly remove: () => void;
  readonly scope: unknown;
}

interface DeleteConfirm {
  ask(label: string, remove: () => void): void;
  /** Belongs into the section that asks. */
  readonly dialog: ReactNode;
}

/** Asks before an entry of a list is deleted. What was asked in one scope isn't asked in another. */
export function useDeleteConfirm(scope?: unknown): DeleteConfirm {
  const t = useT();
  const [pending, setPending] = useState<PendingDeletion | null>(null);
  const shown = pending?.scope === scope ? pending : null;
  return {
    ask: (label, remove) => setPending({ label, remove, scope }),
    dialog: shown && (
      <ConfirmDialog
        open
        title={t('common.deleteItemTitle')}
        confirmLabel={t('common.delete')}
        confirmIcon="trash"
        onCancel={() => setPending(null)}
        onConfirm={() => {
          setPending(null);
          shown.remove();
        }}
      >
        {t('common.deleteItemConfirm', { name: shown.label })}
      </ConfirmDialog>
    ),
  };
}
