import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import type { WindowApi } from '../../src/shared/ports-api.ts';
import { useHomeApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import './caption-buttons.css';

/**
 * The buttons of a window that has no frame of the system. They stand outside of the page that a
 * dialog covers; the title bar only keeps their room.
 */
export function CaptionButtons({ dark }: { readonly dark: boolean }) {
  const t = useT();
  const frame = useHomeApp().window;
  const { maximized, focused } = useWindowState(frame);
  return (
    <div className="caption-room">
      {createPortal(
        <div
          className={classNames(
            'caption-buttons',
            dark && 'theme-dark',
            maximized && 'is-maximized',
            !focused && 'is-blurred',
          )}
          data-over-overlays=""
        >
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
        </div>,
        document.body,
      )}
    </div>
  );
}

function useWindowState(frame: WindowApi) {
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
      // As in a frame of the system, the focus stays with what the user works on.
      onMouseDown={event => event.preventDefault()}
      onClick={() => press()}
    >
      <svg width="10" height="10" viewBox="0 0 10 10" aria-hidden="true">
        <path d={path} fill="none" stroke="currentColor" />
      </svg>
    </button>
  );
}
