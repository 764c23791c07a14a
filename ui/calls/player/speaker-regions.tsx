import { memo } from 'react';
import { speakerColor } from '../../../src/application/calls/call-texts.ts';
import type { CallSpeaker, TranscriptSegment } from '../../../src/domain/calls/transcript.ts';

/** So that nobody is overlooked who said one word in hours. */
const MIN_SECONDS = 0.2;

interface SpeakerRegionsProps {
  readonly segments: readonly TranscriptSegment[];
  readonly speakers: readonly CallSpeaker[];
  /** Seconds. */
  readonly total: number;
}

/** Who speaks when, in the speakers' colours: one shape for each colour, however long the call is. */
export const SpeakerRegions = memo(function SpeakerRegions({
  segments,
  speakers,
  total,
}: SpeakerRegionsProps) {
  const shapes = Map.groupBy(segments, ({ speaker }) => speakerColor(speakers, speaker));
  return (
    <svg
      aria-hidden="true"
      className="speaker-regions"
      viewBox={`0 0 ${total || 1} 1`}
      preserveAspectRatio="none"
    >
      {Array.from(shapes, ([color, spoken]) => (
        <path key={color} style={{ fill: color }} d={spoken.map(regionOf).join('')} />
      ))}
    </svg>
  );
});

function regionOf({ start, end }: TranscriptSegment): string {
  const width = Math.max(MIN_SECONDS, end - start);
  return `M${start} 0h${width}v1h${-width}z`;
}
