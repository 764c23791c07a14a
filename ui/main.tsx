/** Where a window's page begins: it starts the application, then shows it or why it didn't start. */
import { type ReactNode, StrictMode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { startDesktopApp } from '../infrastructure/desktop-app.ts';
import { hostBridge, startupCapabilities } from '../infrastructure/desktop-bridge.ts';
import {
  installErrorReporting,
  reportError,
  reportReactError,
} from '../infrastructure/error-reports.ts';
import { pickLocalFiles } from '../infrastructure/pick-local-files.ts';
import { loadWebConfig } from '../infrastructure/web/web-config.ts';
import type { AppCore } from '../src/application/app/app-core.ts';
import { peerPortsFactory } from '../src/application/computers/peer-apps.ts';
import { bootTranslator } from '../src/application/texts/translator.ts';
import './tokens.css';
import './base.css';
import { AppProvider } from './app/app-context.tsx';
import { AppErrorBoundary } from './frame/app-error-boundary.tsx';
import { AppRoot } from './frame/app-root.tsx';
import { BootFailure } from './frame/boot-failure.tsx';
import { BootSplash } from './frame/boot-splash.tsx';
import { systemTheme } from './frame/document-appearance.ts';
import { markScrolling } from './frame/mark-scrolling.ts';
import { followModelLink } from './models/follow-model-link.ts';

/** A quicker start shows nothing before its first screen. */
const SPLASH_DELAY_MS = 350;

interface StartedApp {
  readonly app: AppCore;
  /** Of the host that serves the page. */
  readonly dialogs?: ReactNode;
}

rendererMain();

function rendererMain(): void {
  document.documentElement.dataset.theme = systemTheme();
  document.documentElement.lang = bootTranslator().language;
  markScrolling();
  const { errors, ports } = hostBridge();
  if (errors) installErrorReporting(window, errors.report);

  const container = document.getElementById('root');
  if (!container) throw new Error('the page has no root element');
  const root = createRoot(container, {
    onUncaughtError(error, { componentStack }) {
      console.error(error);
      reportReactError(errors?.report, error, componentStack);
    },
  });
  const windowControls = ports !== undefined && startupCapabilities().windowControls;
  const splash = setTimeout(
    () => root.render(<BootSplash windowControls={windowControls} />),
    SPLASH_DELAY_MS,
  );
  bootApp(root)
    .catch((error: unknown) => {
      console.error('boot failed', error);
      reportError(errors?.report, error);
      root.render(<BootFailure error={error} />);
    })
    .finally(() => clearTimeout(splash));
}

async function bootApp(root: Root): Promise<void> {
  const started = await startApp();
  if (!started) return root.render(<BootFailure noBridge />);
  const { app, dialogs } = started;
  followModelLink(app.modelLink).catch(error => app.toasts.report(error));
  const peerPorts = peerPortsFactory(app.ports.remoteControl, { pickLocalFiles });
  root.render(
    <StrictMode>
      <AppProvider value={{ app, peerPorts }}>
        <AppErrorBoundary>
          <AppRoot />
        </AppErrorBoundary>
        {dialogs}
      </AppProvider>
    </StrictMode>,
  );
}

/** Null for a page with nothing behind it: neither a window's bridge nor a host. */
async function startApp(): Promise<StartedApp | null> {
  const bridge = hostBridge();
  if (bridge.ports) return { app: await startDesktopApp(bridge) };
  const config = await loadWebConfig(fetch, location.href);
  if (!config) return null;
  // A window of the desktop never loads these.
  const [{ startWebApp }, { WebConsentDialog }] = await Promise.all([
    import('../infrastructure/web/web-app.ts'),
    import('./web/web-consent-dialog.tsx'),
  ]);
  const { app, consent } = await startWebApp(config);
  return { app, dialogs: <WebConsentDialog deps={consent} /> };
}
