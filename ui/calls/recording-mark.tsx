import { useHomeStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Dot } from '../kit/status-marks.tsx';
import { RecordingTimer } from './list/recording-timer.tsx';
import './recording-mark.css';

/** Tells in the sidebar that a call is being recorded, and for how long. */
export function RecordingMark({ compact }: { readonly compact: boolean }) {
  const t = useT();
  const recording = useHomeStore(state => state.transcription?.recording);
  if (!recording) return null;
  if (compact) {
    return (
      <>
        <Dot tone="err" />
        <span className="sr-only">{t('transcription.recording.label')}</span>
      </>
    );
  }
  return (
    <span
      role="img"
      className="sidebar-row-mark recording-mark"
      aria-label={t('transcription.recording.label')}
    >
      <Dot tone="err" />
      <RecordingTimer recording={recording} />
    </span>
  );
}
