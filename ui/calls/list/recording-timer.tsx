import { clockOf } from '../../../src/domain/calls/clock.ts';
import type { RecordingState } from '../../../src/domain/calls/recording.ts';
import { useHomeApp } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';

interface RecordingTimerProps {
  readonly recording: Pick<RecordingState, 'callId' | 'startedAt'>;
}

/** How long it runs. Recordings are always this computer's. */
export function RecordingTimer({ recording }: RecordingTimerProps) {
  const { transcription } = useHomeApp();
  const now = useNow();
  return (
    <span aria-hidden="true" className="recording-timer">
      {clockOf(transcription.elapsed(recording, now))}
    </span>
  );
}
