/** How far a call is on its way to a transcript. */
import { transcriptionErrorKey } from '../../../src/application/texts/screen-error-texts.ts';
import type { CallSummary } from '../../../src/domain/calls/call-summary.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ProgressBar } from '../../kit/progress-bar.tsx';
import { Badge } from '../../kit/status-marks.tsx';
import './call-status.css';

interface CallStatusProps {
  readonly call: Pick<CallSummary, 'id' | 'status' | 'progress' | 'stage' | 'error'>;
}

export function CallStatus({ call }: CallStatusProps) {
  const t = useT();
  const { transcription } = useApp();
  const { id, status, progress, stage, error } = call;
  switch (status) {
    case 'ready':
      return null;
    case 'failed': {
      const text = t(transcriptionErrorKey(error ?? 'failed', 'transcription.error.failed'));
      return (
        <div className="call-status">
          <Badge tone="err" icon="alertTriangle">
            {t('transcription.status.failed')}
          </Badge>
          <span className="call-status-error" title={text}>
            {text}
          </span>
          <Button size="sm" icon="refresh" onClick={() => void transcription.retryCall(id)}>
            {t('transcription.retry')}
          </Button>
        </div>
      );
    }
    case 'transcribing': {
      const percent = Math.round((progress ?? 0) * 100);
      const stageText = t(`transcription.stage.${stage ?? 'recognize'}`);
      return (
        <div className="call-status is-progress">
          <span>{t('transcription.status.progress', { stage: stageText, percent })}</span>
          <ProgressBar label={stageText} value={percent} />
        </div>
      );
    }
    default:
      return <div className="call-status">{t(`transcription.status.${status}`)}</div>;
  }
}
