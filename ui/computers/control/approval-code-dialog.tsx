import { type FormEvent, useId, useState } from 'react';
import { APPROVAL_CODE_PATTERN } from '../../../src/domain/computers/limits.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { OneTimeCodeField } from '../../kit/one-time-code-field.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';

interface ApprovalCodeDialogProps {
  /** The name of the one whose authenticator knows the code. */
  readonly computer: string;
  /** Null: the user won't approve it. */
  readonly onDone: (code: string | null) => void;
}

export function ApprovalCodeDialog({ computer, onDone }: ApprovalCodeDialogProps) {
  const t = useT();
  const formId = useId();
  const [code, setCode] = useState('');
  const isWhole = APPROVAL_CODE_PATTERN.test(code);
  const approve = (event: FormEvent) => {
    event.preventDefault();
    if (isWhole) onDone(code);
  };
  return (
    <Dialog
      open
      size="sm"
      title={t('peers.code.title')}
      description={t('peers.code.hint', { name: computer })}
      onClose={() => onDone(null)}
      footer={
        <>
          <Button onClick={() => onDone(null)}>{t('common.cancel')}</Button>
          <Button variant="primary" type="submit" form={formId} disabled={!isWhole}>
            {t('peers.code.confirm')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={approve}>
        <OneTimeCodeField
          label={t('peers.code.label', { name: computer })}
          value={code}
          onValue={setCode}
        />
      </form>
    </Dialog>
  );
}
