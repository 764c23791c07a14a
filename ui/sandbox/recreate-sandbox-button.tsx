import { useState } from 'react';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';

interface RecreateSandboxButtonProps {
  readonly label: string;
  readonly size?: 'sm' | 'md';
}

/** Builds the agent's environment anew, once the user has confirmed it. */
export function RecreateSandboxButton({ label, size = 'md' }: RecreateSandboxButtonProps) {
  const t = useT();
  const { sandbox } = useApp();
  const [asks, setAsks] = useState(false);
  return (
    <>
      <Button icon="refresh" size={size} onClick={() => setAsks(true)}>
        {label}
      </Button>
      {asks && (
        <ConfirmDialog
          open
          title={t('settings.isolation.recreate')}
          confirmLabel={t('settings.isolation.recreate')}
          onCancel={() => setAsks(false)}
          onConfirm={() => {
            setAsks(false);
            void sandbox.recreateSandbox();
          }}
        >
          {t('settings.isolation.recreateHint')}
        </ConfirmDialog>
      )}
    </>
  );
}
