import { useState } from 'react';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';

/** Gives the agent engine a fresh start, for when tasks no longer begin. */
export function HarnessCard() {
  const t = useT();
  const { sandbox, toasts } = useApp();
  const [asks, setAsks] = useState(false);
  const action = useAction({ exclusive: true, onError: text => toasts.toast(text, 'error') });
  const reinstall = () => {
    setAsks(false);
    void action.run(
      () => sandbox.reinstallHarness(),
      () => toasts.toastKey('settings.harness.done'),
    );
  };
  return (
    <>
      <Button icon="refresh" busy={action.busy} onClick={() => setAsks(true)}>
        {t('settings.harness.action')}
      </Button>
      {asks && (
        <ConfirmDialog
          open
          title={t('settings.harness.confirmTitle')}
          confirmLabel={t('settings.harness.action')}
          onCancel={() => setAsks(false)}
          onConfirm={reinstall}
        >
          {t('settings.harness.confirmText')}
        </ConfirmDialog>
      )}
    </>
  );
}
