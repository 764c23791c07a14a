import type { ReactNode } from 'react';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import type { IconName } from '../kit/icon-paths.ts';

interface RetryCalloutProps {
  readonly title?: string | undefined;
  readonly icon?: IconName | undefined;
  readonly retry: () => void;
  readonly children?: ReactNode;
}

/** A failure, and the way to try again. */
export function RetryCallout({ title, icon, retry, children }: RetryCalloutProps) {
  const t = useT();
  const button = (
    <Button size="sm" icon={icon} onClick={() => retry()}>
      {t('common.retry')}
    </Button>
  );
  return (
    <Callout tone="err" title={title} actions={button}>
      {children}
    </Callout>
  );
}
