/** Says above the account that there is a newer version, and lets the user have it. */
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { FadeText } from '../kit/fade-text.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { UpdateProgressRing } from './update-progress-ring.tsx';
import './update-card.css';

/** `compact`: only its control. */
export function UpdateCard({ compact = false }: { readonly compact?: boolean }) {
  const t = useT();
  const { capabilities } = useApp();
  const available = useStore(({ ui }) => ui.updateAvailable);
  const manual = useStore(({ ui }) => ui.updateManual);
  // An installer that was downloaded here wouldn't reach the other computer.
  const version = available ?? (capabilities.controlled ? null : manual?.version);
  if (!version) return null;
  if (compact) {
    return (
      <div
        role="status"
        aria-label={t('update.card.label', { version })}
        className="update-card is-compact"
      >
        <UpdateControl />
      </div>
    );
  }
  return (
    <div role="status" className="update-card">
      <FadeText>{t('update.card.title', { version })}</FadeText>
      <UpdateControl />
    </div>
  );
}

function UpdateControl() {
  const t = useT();
  const { updates } = useApp();
  const isAvailable = useStore(({ ui }) => ui.updateAvailable !== null);
  const isQueued = useStore(({ ui }) => ui.updateQueued);
  const progress = useStore(({ ui }) => ui.updateProgress);
  if (!isAvailable) {
    const label = t('update.card.download');
    return (
      <IconButton
        icon="download"
        size="sm"
        label={label}
        onClick={() => updates.downloadUpdate()}
      />
    );
  }
  if (isQueued) {
    return (
      <>
        <UpdateProgressRing progress={null} label={t('update.card.queued')} />
        <IconButton
          icon="stop"
          size="sm"
          label={t('update.card.cancelQueued')}
          onClick={() => updates.cancelQueuedUpdate()}
        />
      </>
    );
  }
  if (progress !== null) {
    return (
      <UpdateProgressRing progress={progress} label={t('update.card.downloading', { progress })} />
    );
  }
  return (
    <IconButton
      icon="rotateCw"
      size="sm"
      label={t('update.card.install')}
      onClick={() => updates.installUpdate()}
    />
  );
}
