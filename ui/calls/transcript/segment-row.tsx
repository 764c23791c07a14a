import { memo } from 'react';
import { speakerLabelText } from '../../../src/application/calls/call-texts.ts';
import { clockOf } from '../../../src/domain/calls/clock.ts';
import type { CallSpeaker, TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { useT } from '../../app/use-t.ts';
import { SpeakerDot } from '../speaker-dot.tsx';
import { SegmentText } from './segment-text.tsx';

interface SegmentRowProps {
  readonly segment: TranscriptSegment;
  readonly speakers: readonly CallSpeaker[];
  readonly onSeek: (time: number) => void;
  readonly onEdit: (segmentId: string, text: string) => void;
  readonly onCommit: () => void;
  readonly onRebuilt: () => void;
}

export const SegmentRow = memo(function SegmentRow({
  segment,
  speakers,
  onSeek,
  ...editing
}: SegmentRowProps) {
  const t = useT();
  const { id, start, speaker: speakerId } = segment;
  const speaker = speakerLabelText(t, speakers, speakerId);
  const time = clockOf(start);
  return (
    <div className="segment" data-segment={id}>
      <button
        type="button"
        className="segment-time"
        title={t('transcription.seekHere')}
        onClick={() => onSeek(start)}
      >
        {time}
      </button>
      <div className="segment-speaker">
        <SpeakerDot speakers={speakers} id={speakerId} />
        <span>{speaker}</span>
      </div>
      <SegmentText
        segment={segment}
        label={t('transcription.segmentLabel', { speaker, time })}
        onSeek={onSeek}
        {...editing}
      />
    </div>
  );
});
