import { clockOf } from '../../../src/domain/calls/clock.ts';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { Dot } from '../../kit/status-marks.tsx';

const SLOW_SECONDS = 60;

interface SummaryTimerProps {
  readonly startedAt: number | undefined;
  readonly stage: 'facts' | 'text' | undefined;
}

/** How long a summary is being written, and what at. */
export function SummaryTimer({ startedAt, stage }: SummaryTimerProps) {
  const t = useT();
  const now = useNow(1000, startedAt !== undefined);
  const seconds = Math.max(0, Math.floor((now - (startedAt ?? now)) / 1000));
  return (
    <>
      <p className="summary-timer">
        <Dot tone="accent" pulse />
        <span>
          {t('transcription.summary.generating')}{' '}
          {stage && t(`transcription.summary.stage.${stage}`)}
        </span>
        {startedAt !== undefined && <span aria-hidden="true">{clockOf(seconds)}</span>}
      </p>
      {seconds >= SLOW_SECONDS && <p className="call-note">{t('transcription.summary.slow')}</p>}
    </>
  );
}
