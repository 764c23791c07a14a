import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { desktopBridge } from '../infrastructure/desktop-bridge.ts';
import { bootTranslator } from '../src/application/texts/translator.ts';
import './tokens.css';
import './base.css';
import './frame/window-frame.css';
import { TitleBar } from './frame/title-bar.tsx';
import { StartPage } from './start/start-page.tsx';

followSystemTheme();
const t = bootTranslator();
document.documentElement.lang = t.language;

const root = document.getElementById('root');
if (!root) throw new Error('the page has no root element');
const tarn = desktopBridge();
if (!tarn) throw new Error('the page runs without the application behind it');
createRoot(root).render(
  <StrictMode>
    <div className="window-frame">
      <TitleBar t={t} platform={tarn.platform} frame={tarn.window} />
      <StartPage t={t} tarn={tarn} />
    </div>
  </StrictMode>,
);

function followSystemTheme(): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const apply = () => {
    document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light';
  };
  dark.addEventListener('change', apply);
  apply();
}
