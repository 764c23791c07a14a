/** A screen under the toast host that shows an error callout, or breaks, when the test says so. */
import { useState } from 'react';
import { VerdalError } from '../../src/domain/ports/port-errors.ts';
import { draw } from '../../test/support/window/draw.ts';
import { silentApp } from '../../test/support/window/silent-app.ts';
import { AppProvider } from '../app/app-context.tsx';
import '../tokens.css';
import '../base.css';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { AppErrorBoundary } from './app-error-boundary.tsx';
import { ToastHost } from './toast-host.tsx';

interface Shown {
  /** A new number draws a new callout, as after a retry. */
  readonly attempt: number;
  readonly failure: string;
}

function Screen() {
  const [{ attempt, failure }, show] = useState<Shown>({ attempt: 0, failure: '' });
  Object.assign(window, { show });
  if (failure === 'broken') throw new Error('a fault in a screen');
  return (
    <main>
      {failure && (
        <Callout key={attempt} tone="err" title="Not saved" actions={<Button>Retry</Button>}>
          {failure}
        </Callout>
      )}
    </main>
  );
}

const app = await silentApp();
const reports: unknown[] = [];
const errors = { report: (report: unknown) => reports.push(report) };
Object.assign(window, { app, reports, VerdalError, tarn: { errors } });
draw(
  <AppErrorBoundary>
    <AppProvider value={{ app }}>
      <ToastHost>
        <Screen />
      </ToastHost>
    </AppProvider>
  </AppErrorBoundary>,
);
