import { useState } from 'react';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { isOutcomeUnknown } from '../../../src/domain/ports/port-errors.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import './folder-revocation.css';

interface FolderRevocationProps {
  readonly path: string;
  readonly onClose: () => void;
  readonly onRevoked: () => void;
}

type Outcome = 'revoked' | 'notGranted' | 'stillGranted';

/** Takes a folder back from all agents, and says nothing that isn't certain. */
export function FolderRevocation({ path, onClose, onRevoked }: FolderRevocationProps) {
  const t = useT();
  const { folderGrants, toasts } = useApp();
  const action = useAction({ exclusive: true });
  /** It may have happened: only a look at the granted folders can tell. */
  const [inDoubt, setInDoubt] = useState(false);
  const name = lastSegment(path) || path;

  const check = async (): Promise<Outcome> => {
    setInDoubt(true);
    const revoked = await folderGrants.reconcileFolderRevocation(path);
    setInDoubt(false);
    return revoked ? 'revoked' : 'stillGranted';
  };
  const revoke = async (): Promise<Outcome> => {
    if (inDoubt) return check();
    try {
      return (await folderGrants.revokeFolder(path)) ? 'revoked' : 'notGranted';
    } catch (error) {
      if (isOutcomeUnknown(error)) return check();
      throw error;
    }
  };
  const finish = (outcome: Outcome) => {
    if (outcome === 'stillGranted') return action.setError(t('settings.folders.stillGranted'));
    toasts.toastKey(`settings.folders.${outcome}`, 'info', { name });
    onClose();
    onRevoked();
  };

  const retryLabel = t(inDoubt ? 'common.refresh' : 'common.retry');
  return (
    <ConfirmDialog
      open
      title={t('settings.folders.revokeTitle')}
      confirmLabel={action.error === null ? t('settings.folders.revoke') : retryLabel}
      confirmIcon={inDoubt ? 'refresh' : 'x'}
      busy={action.busy}
      onCancel={onClose}
      onConfirm={() => void action.run(revoke, finish)}
    >
      <div className="folder-revocation">
        <p>{t('settings.folders.revokeConfirm', { name })}</p>
        <code dir="ltr">{path}</code>
        {action.error !== null && (
          <p className="field-error" role="alert">
            {action.error}
          </p>
        )}
      </div>
    </ConfirmDialog>
  );
}
