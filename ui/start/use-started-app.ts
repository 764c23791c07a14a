import { useEffect, useState } from 'react';
import type { AppCore } from '../../src/application/app/app-core.ts';

export type StartedApp =
  | { readonly kind: 'starting' }
  | { readonly kind: 'ready'; readonly app: AppCore }
  | { readonly kind: 'failed' };

export function useStartedApp(starting: Promise<AppCore>): StartedApp {
  const [started, setStarted] = useState<StartedApp>({ kind: 'starting' });
  useEffect(() => {
    let current = true;
    const settle = (next: StartedApp) => {
      if (current) setStarted(next);
    };
    starting.then(
      app => settle({ kind: 'ready', app }),
      (error: unknown) => {
        console.error('app start failed', error);
        settle({ kind: 'failed' });
      },
    );
    return () => {
      current = false;
    };
  }, [starting]);
  return started;
}
