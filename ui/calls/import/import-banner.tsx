import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ProgressBar } from '../../kit/progress-bar.tsx';
import './import-banner.css';

/** Those who listen to the screen hear the progress in steps of so many per cent. */
const SPOKEN_STEP = 25;

/** How far the files are that become calls. */
export function ImportBanner() {
  const t = useT();
  const { calls } = useApp();
  const running = useStore(state => state.callImport);
  if (!running) return null;
  const { name, phase, progress, index, count } = running;
  const text = (percent: number) =>
    phase === 'reading'
      ? t('transcription.import.reading', { name })
      : t('transcription.import.sending', { name, percent });
  const percent = Math.round(progress * 100);
  return (
    <section className="import-banner" aria-label={t('transcription.import.label')}>
      <span role="status" className="sr-only">
        {text(Math.floor(percent / SPOKEN_STEP) * SPOKEN_STEP)}
      </span>
      <p aria-hidden="true">{text(percent)}</p>
      {count > 1 && (
        <span className="import-banner-place">
          {t('transcription.import.of', { index, count })}
        </span>
      )}
      <Button variant="ghost" size="sm" onClick={() => calls.cancelImport()}>
        {t('transcription.import.cancel')}
      </Button>
      <ProgressBar
        label={t('transcription.import.label')}
        value={phase === 'reading' ? null : percent}
      />
    </section>
  );
}
