/** The recording under way: what it takes, whether it hears everybody, and its end. */
import { useEffect, useRef, useState } from 'react';
import { callAppLabel } from '../../../src/application/calls/call-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { captureKindOf } from '../../../src/domain/calls/calls.ts';
import type { RecordingState } from '../../../src/domain/calls/recording.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Dot } from '../../kit/status-marks.tsx';
import { LiveLevels } from '../live/live-levels.tsx';
import { useErrorToast } from '../use-error-toast.ts';
import { RecordingTimer } from './recording-timer.tsx';
import './recording-banner.css';

interface RecordingBannerProps {
  readonly recording: RecordingState;
}

export function RecordingBanner({ recording }: RecordingBannerProps) {
  const t = useT();
  const { transcription } = useApp();
  const onError = useErrorToast();
  const end = useAction({ exclusive: true, onError });
  const [discards, setDiscards] = useState(false);
  const banner = useFocusFromNotification();
  const isMeeting = captureKindOf(recording) === 'mic';
  const stop = (discard: boolean) => {
    if (end.busy) return;
    setDiscards(discard);
    void end.run(() => transcription.stopRecording(discard));
  };
  return (
    <div
      ref={banner}
      role="status"
      tabIndex={-1}
      className="recording-banner"
      aria-label={t('transcription.recording.label')}
    >
      <div className="recording-banner-main">
        <p className="recording-banner-title">
          <Dot tone="err" pulse />
          <span>{t('transcription.recording.title', { app: appText(t, recording) })}</span>
          <span aria-hidden="true">·</span>
          <RecordingTimer recording={recording} />
        </p>
        <p className="recording-banner-hint">
          {hintText(t, recording)} <SoundLink recording={recording} />
        </p>
        <LiveLevels meeting={isMeeting} />
      </div>
      <div className="recording-banner-actions">
        <Button
          variant="ghost"
          title={t('transcription.recording.discardHint')}
          busy={end.busy && discards}
          disabled={end.busy}
          onClick={() => stop(true)}
        >
          {t('transcription.recording.discard')}
        </Button>
        <Button
          icon="stop"
          busy={end.busy && !discards}
          disabled={end.busy}
          onClick={() => stop(false)}
        >
          {t('transcription.recording.stop')}
        </Button>
      </div>
    </div>
  );
}

/** What helps where the others can't be heard. */
function SoundLink({ recording: { hint, source, ...kind } }: RecordingBannerProps) {
  const t = useT();
  const { transcription } = useApp();
  const include = useAction({ exclusive: true, onError: useErrorToast() });
  if (hint === 'system-audio-denied') {
    return (
      <Button
        variant="text"
        size="sm"
        onClick={() => void transcription.requestPermission('systemAudio')}
      >
        {t('transcription.recording.allowSystem')}
      </Button>
    );
  }
  if (source !== 'native' || captureKindOf(kind) !== 'mic') return null;
  return (
    <Button
      variant="text"
      size="sm"
      disabled={include.busy}
      onClick={() => void include.run(() => transcription.includeSystemAudio())}
    >
      {t('transcription.recording.includeSystem')}
    </Button>
  );
}

function appText(t: Translator, recording: RecordingState): string {
  const kind = captureKindOf(recording);
  if (kind === 'mic') return t('transcription.recording.meeting');
  if (kind === 'system') return t('transcription.recording.system');
  const fallback = kind === 'tab' ? 'tab' : 'manual';
  return callAppLabel(recording, t.language) || t(`transcription.recording.${fallback}`);
}

function hintText(t: Translator, recording: RecordingState): string {
  if (recording.hint === 'system-audio-denied') return t('transcription.recording.systemDenied');
  if (captureKindOf(recording) !== 'mic') return t('transcription.recording.hint');
  return t(
    recording.source === 'native'
      ? 'transcription.recording.meetingHint'
      : 'transcription.recording.meetingHint:web',
  );
}

/** The user has come here by the notification of the recording. */
function useFocusFromNotification() {
  const banner = useRef<HTMLDivElement>(null);
  const asked = useStore(({ ui }) => ui.transcriptionFocusRecording);
  useEffect(() => {
    if (asked === 0) return;
    banner.current?.scrollIntoView({ block: 'nearest' });
    banner.current?.focus({ preventScroll: true });
  }, [asked]);
  return banner;
}
