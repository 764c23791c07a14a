import type { ReactNode } from 'react';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';

interface MissingSelectionProps {
  readonly children: ReactNode;
  readonly onClear: () => void;
}

/** The task has chosen something that isn't there any more: it would fail to start. */
export function MissingSelection({ children, onClear }: MissingSelectionProps) {
  const t = useT();
  return (
    <Callout
      tone="warn"
      actions={
        <Button size="sm" onClick={onClear}>
          {t('remote.features.clearUnavailable')}
        </Button>
      }
    >
      {children}
    </Callout>
  );
}
