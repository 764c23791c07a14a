import { lazy, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { startDesktopApp } from '../infrastructure/desktop-app.ts';
import { desktopBridge } from '../infrastructure/desktop-bridge.ts';
import { bootTranslator } from '../src/application/texts/translator.ts';
import './tokens.css';
import './base.css';
import './frame/window-frame.css';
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
if (!tarn) throw new Error('the page runs without the application behind it');
const starting = startDesktopApp(tarn);
createRoot(root).render(
  <StrictMode>
    <div className="window-frame">
      <TitleBar t={t} platform={tarn.platform} frame={tarn.window} />
      <Screen />
    </div>
  </StrictMode>,
);

function Screen() {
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
