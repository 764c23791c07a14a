import { type FormEvent, useId, useState } from 'react';
import { APPROVAL_CODE_PATTERN } from '../../../src/domain/computers/limits.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { OneTimeCodeField } from '../../kit/one-time-code-field.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { QrCode } from './qr-code.tsx';

/** Links an authenticator, whose codes approve from the web edition what leaves the sandbox. */
export function WebApprovalsDialog({ onClose }: { readonly onClose: () => void }) {
  const t = useT();
  const { ports, peers } = useApp();
  const formId = useId();
  const [code, setCode] = useState('');
  const { busy, run } = useAction({ exclusive: true });
  // The key lives no longer than the dialog.
  const setup = useResource(() => ports.remoteControl.beginWebApprovals(), []);
  const canConfirm = setup.value !== null && APPROVAL_CODE_PATTERN.test(code) && !busy;

  const confirm = (event: FormEvent) => {
    event.preventDefault();
    if (!canConfirm) return;
    void run(
      () => peers.confirmWebApprovals(code),
      isLinked => (isLinked ? onClose() : setCode('')),
    );
  };

  return (
    <Dialog
      open
      size="sm"
      title={t('peers.web.setupTitle')}
      description={t('peers.web.setupText')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button variant="primary" type="submit" form={formId} busy={busy} disabled={!canConfirm}>
            {t('peers.web.setupConfirm')}
          </Button>
        </>
      }
    >
      {setup.loading && <LoadingBox label={t('common.loading')} />}
      {setup.error !== null && <Callout tone="err">{t('peers.error.generic')}</Callout>}
      {setup.value && (
        <form id={formId} className="web-approvals" onSubmit={confirm}>
          <QrCode value={setup.value.uri} label={t('peers.web.setupQr')} />
          <p className="setting-hint">{t('peers.web.setupManual')}</p>
          <code>{setup.value.secret.match(/.{1,4}/g)?.join(' ')}</code>
          <OneTimeCodeField label={t('peers.code.setupLabel')} value={code} onValue={setCode} />
        </form>
      )}
    </Dialog>
  );
}
