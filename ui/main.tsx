import { lazy, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { startDesktopApp } from '../infrastructure/desktop-app.ts';
import { desktopBridge } from '../infrastructure/desktop-bridge.ts';
import { installErrorReporting } from '../infrastructure/error-reports.ts';
import { bootTranslator } from '../src/application/texts/translator.ts';
import type { TarnApi } from '../src/shared/ports-api.ts';
import './tokens.css';
import './base.css';
import './frame/window-frame.css';
import { AppErrorBoundary } from './frame/app-error-boundary.tsx';
import { BootFailure } from './frame/boot-failure.tsx';
import { TitleBar } from './frame/title-bar.tsx';
import { useHashRoute } from './routes/hash-route.ts';
import { Suspended } from './routes/lazy-views.tsx';
import { StartPage } from './start/start-page.tsx';

const StorybookPage = lazy(() => import('./storybook/storybook-page.tsx'));

followSystemTheme();
const t = bootTranslator();
document.documentElement.lang = t.language;

const root = document.getElementById('root');
if (!root) throw new Error('the page has no root element');
const tarn = desktopBridge();
createRoot(root).render(
  <StrictMode>
    {tarn ? (
      <AppErrorBoundary>
        <Window tarn={tarn} starting={started(tarn)} />
      </AppErrorBoundary>
    ) : (
      <BootFailure noBridge />
    )}
  </StrictMode>,
);

function started(tarn: TarnApi) {
  installErrorReporting(window, report => tarn.errors.report(report));
  return startDesktopApp(tarn);
}

interface WindowProps {
  readonly tarn: TarnApi;
  readonly starting: ReturnType<typeof startDesktopApp>;
}

function Window({ tarn, starting }: WindowProps) {
  return (
    <div className="window-frame">
      <TitleBar t={t} platform={tarn.platform} frame={tarn.window} />
      <Screen starting={starting} />
    </div>
  );
}

function Screen({ starting }: Pick<WindowProps, 'starting'>) {
  const route = useHashRoute();
  if (route.name !== 'storybook') return <StartPage t={t} starting={starting} />;
  return (
    <Suspended>
      <StorybookPage />
    </Suspended>
  );
}

function followSystemTheme(): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const apply = () => {
    document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light';
  };
  dark.addEventListener('change', apply);
  apply();
}
