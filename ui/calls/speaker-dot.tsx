import { speakerColor } from '../../src/application/calls/call-texts.ts';
import type { CallSpeaker } from '../../src/domain/calls/transcript.ts';
import './speaker-dot.css';

interface SpeakerDotProps {
  readonly speakers: readonly CallSpeaker[];
  readonly id: string;
}

/** Stands before the speaker's name. */
export function SpeakerDot({ speakers, id }: SpeakerDotProps) {
  return (
    <span
      aria-hidden="true"
      className="speaker-dot"
      style={{ '--speaker-color': speakerColor(speakers, id) }}
    />
  );
}
