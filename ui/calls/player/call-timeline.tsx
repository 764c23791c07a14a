/** The player: its buttons, and the track on which the user sees who speaks and where it is. */
import { type KeyboardEvent, type PointerEvent, type ReactNode, useEffect, useRef } from 'react';
import { uiLocale } from '../../../src/application/texts/language-forms.ts';
import type { CallChapter } from '../../../src/domain/calls/call-digest.ts';
import { clockOf } from '../../../src/domain/calls/clock.ts';
import type { CallSpeaker, TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import type { AudioPlayer } from './audio-player.ts';
import { ChapterKeys } from './chapter-keys.tsx';
import { ChapterMarks } from './chapter-marks.tsx';
import { SpeakerRegions } from './speaker-regions.tsx';
import { usePlayerState, usePlayerTime } from './use-player.ts';
import './call-timeline.css';

const SKIP_SECONDS = 15;
const STEP_SECONDS = 5;

interface CallTimelineProps {
  /** Null while there is nothing to play: the controls wait. */
  readonly player: AudioPlayer | null;
  readonly segments: readonly TranscriptSegment[];
  readonly speakers: readonly CallSpeaker[];
  readonly fallbackDuration: number;
  readonly chapters?: readonly CallChapter[];
}

export function CallTimeline({
  player,
  segments,
  speakers,
  fallbackDuration,
  chapters = [],
}: CallTimelineProps) {
  const t = useT();
  const { playing, rate, duration } = usePlayerState(player);
  const total = duration || fallbackDuration;
  const playLabel = t(playing ? 'transcription.player.pause' : 'transcription.player.play');
  const rateText = rate.toLocaleString(uiLocale(t.language));
  const disabled = player === null;
  return (
    <div className="call-timeline">
      <div className="call-timeline-buttons">
        <IconButton
          icon="rewind"
          label={t('transcription.player.back')}
          disabled={disabled}
          onClick={() => player?.skip(-SKIP_SECONDS)}
        />
        <IconButton
          icon={playing ? 'pause' : 'play'}
          label={playLabel}
          className="call-timeline-play"
          disabled={disabled}
          onClick={() => player?.toggle()}
        />
        <IconButton
          icon="forward"
          label={t('transcription.player.forward')}
          disabled={disabled}
          onClick={() => player?.skip(SKIP_SECONDS)}
        />
        <ChapterKeys chapters={chapters} player={player} />
      </div>
      <div className="call-track">
        <Track player={player} total={total}>
          <SpeakerRegions segments={segments} speakers={speakers} total={total} />
        </Track>
        <ChapterMarks chapters={chapters} total={total} player={player} />
      </div>
      <CurrentTime player={player} total={total} />
      <button
        type="button"
        className="call-rate"
        aria-label={t('transcription.player.speed', { rate: rateText })}
        title={t('transcription.player.speed', { rate: rateText })}
        disabled={disabled}
        onClick={() => player?.nextRate()}
      >
        {rateText}×
      </button>
    </div>
  );
}

interface TrackProps {
  readonly player: AudioPlayer | null;
  readonly total: number;
  readonly children: ReactNode;
}

/** What moves on it with every picture is changed on the elements themselves. */
function Track({ player, total, children }: TrackProps) {
  const t = useT();
  const played = useRef<HTMLDivElement>(null);
  const knob = useRef<HTMLDivElement>(null);
  const seconds = useWholeSeconds(player);

  useEffect(() => {
    const show = (time: number) => {
      const share = total > 0 ? Math.min(100, (time / total) * 100) : 0;
      if (played.current) played.current.style.clipPath = `inset(0 ${100 - share}% 0 0)`;
      if (knob.current) knob.current.style.translate = `${share}%`;
    };
    show(player?.time ?? 0);
    return player?.onTime(show);
  }, [player, total]);

  const seekTo = ({ clientX, currentTarget }: PointerEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    if (width > 0) player?.seek(((clientX - left) / width) * total);
  };
  const press = (event: KeyboardEvent) => {
    const { key } = event;
    if (!player || event.ctrlKey || event.metaKey || event.altKey) return;
    if (key === 'ArrowRight') player.skip(STEP_SECONDS);
    else if (key === 'ArrowLeft') player.skip(-STEP_SECONDS);
    else if (key === 'Home') player.seek(0);
    else if (key === 'End') player.seek(total);
    else if (key === ' ' || key === 'Enter') player.toggle();
    else return;
    event.preventDefault();
  };
  return (
    <div
      role="slider"
      className="call-track-slider"
      tabIndex={player ? 0 : -1}
      aria-label={t('transcription.player.position')}
      aria-disabled={player === null}
      aria-valuemin={0}
      aria-valuemax={Math.round(total)}
      aria-valuenow={seconds}
      aria-valuetext={`${clockOf(seconds)} / ${clockOf(total)}`}
      onKeyDown={press}
      onPointerDown={event => {
        if (!player || event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        seekTo(event);
      }}
      onPointerMove={event => {
        if (event.currentTarget.hasPointerCapture(event.pointerId)) seekTo(event);
      }}
    >
      <div className="call-track-bar">
        {children}
        <div ref={played} className="call-track-played">
          {children}
        </div>
      </div>
      <div ref={knob} className="call-track-knob" />
    </div>
  );
}

function CurrentTime({ player, total }: Pick<TrackProps, 'player' | 'total'>) {
  const seconds = useWholeSeconds(player);
  return (
    <span className="call-time" aria-hidden="true">
      {clockOf(seconds)} <span>/ {clockOf(total)}</span>
    </span>
  );
}

function useWholeSeconds(player: AudioPlayer | null): number {
  return usePlayerTime(player, Math.floor, 0);
}
