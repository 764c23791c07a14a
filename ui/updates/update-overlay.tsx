/** Covers the window while the update is installed that the user has asked for. */
import { useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import type { UpdateInstall } from '../../src/application/app/ui-state.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { useOverlay } from '../kit/overlays/use-overlay.ts';
import { ProgressBar } from '../kit/progress-bar.tsx';
import { Spinner } from '../kit/spinner.tsx';
import './update-overlay.css';

export function UpdateOverlay() {
  const { capabilities } = useApp();
  const install = useStore(({ ui }) => ui.updateInstall);
  // Another computer's update doesn't end this application.
  if (!install || capabilities.controlled) return null;
  return createPortal(<InstallationBox install={install} />, document.body);
}

function InstallationBox({ install }: { readonly install: UpdateInstall }) {
  const t = useT();
  const id = useId();
  const version = useStore(({ ui }) => ui.updateAvailable) ?? '';
  const box = useRef<HTMLDivElement>(null);
  // There is no way back from here.
  useOverlay(box, () => {});
  const { phase, progress } = install;
  return (
    <div
      ref={box}
      role="alertdialog"
      aria-modal="true"
      aria-busy="true"
      aria-labelledby={`${id}_t`}
      aria-describedby={`${id}_d`}
      tabIndex={-1}
      className="update-overlay"
      onKeyDown={event => {
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      <div className="update-overlay-box">
        <Spinner size={24} />
        <h2 id={`${id}_t`}>{t(`update.overlay.${phase}`, { version })}</h2>
        {phase === 'downloading' && (
          <div className="update-overlay-progress">
            <ProgressBar value={progress} label={t('update.overlay.progress')} />
            {progress !== null && <span>{progress}&nbsp;%</span>}
          </div>
        )}
        <p id={`${id}_d`}>
          {t(phase === 'installing' ? 'update.overlay.installHint' : 'update.overlay.downloadHint')}
        </p>
      </div>
    </div>
  );
}
