import { useEffect, useState } from 'react';
import type { Translator } from '../../src/application/texts/translator.ts';
import type { TarnApi } from '../../src/shared/ports-api.ts';
import { classNames } from '../kit/class-names.ts';
import { Logo } from '../kit/logo.tsx';
import './title-bar.css';

interface TitleBarProps {
  readonly t: Translator;
  readonly platform: TarnApi['platform'];
  readonly frame: TarnApi['window'];
}

/** The top strip of the window. Where the system draws no frame, it also holds its buttons. */
export function TitleBar({ t, platform, frame }: TitleBarProps) {
  const { maximized, focused } = useWindowState(frame);
  const isMac = platform === 'darwin';
  return (
    <header className={classNames('titlebar', isMac && 'titlebar-mac', !focused && 'is-blurred')}>
      <Logo size="sm" />
      {!isMac && (
        <div className="caption-buttons">
          <WindowButton label={t('window.minimize')} path="M0 5h10" press={frame.minimize} />
          <WindowButton
            label={t(maximized ? 'window.restore' : 'window.maximize')}
            path={maximized ? 'M.5 2.5h7v7h-7zM2.5 2.5v-2h7v7h-2' : 'M.5.5h9v9h-9z'}
            press={frame.toggleMaximize}
          />
          <WindowButton
            label={t('window.close')}
            path="M0 0l10 10M10 0L0 10"
            press={frame.close}
            closes
          />
        </div>
      )}
    </header>
  );
}

function useWindowState(frame: TarnApi['window']) {
  const [state, setState] = useState({ maximized: false, focused: true });
  useEffect(() => {
    let told = false;
    const stop = frame.onStateChange(next => {
      told = true;
      setState(next);
    });
    // An event that came first is newer than the answer. Without an answer the bar stays as it is.
    frame.getState().then(
      first => {
        if (!told) setState(first);
      },
      () => {},
    );
    return stop;
  }, [frame]);
  return state;
}

interface WindowButtonProps {
  readonly label: string;
  readonly path: string;
  readonly press: () => void;
  readonly closes?: boolean;
}

function WindowButton({ label, path, press, closes = false }: WindowButtonProps) {
  return (
    <button
      type="button"
      className={classNames('caption-btn', closes && 'caption-close')}
      aria-label={label}
      title={label}
      onClick={() => press()}
    >
      <svg width="10" height="10" viewBox="0 0 10 10" aria-hidden="true">
        <path d={path} fill="none" stroke="currentColor" />
      </svg>
    </button>
  );
}
