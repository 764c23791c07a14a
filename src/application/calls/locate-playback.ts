/** Which words of a transcript are heard at a moment. */
import { lastStarted, type TranscriptSegment } from '../../domain/calls/transcript.ts';

type Segments = readonly TranscriptSegment[];

export interface PlaybackPosition {
  /** The phrase that is spoken, or was last; -1 before the first. */
  readonly segment: number;
  /** The last of its words that has begun; -1 before the first. */
  readonly word: number;
  /** Nobody speaks. */
  readonly inGap: boolean;
}

export const BEFORE_ALL: PlaybackPosition = { segment: -1, word: -1, inGap: true };

const runningEnds = new WeakMap<Segments, readonly number[]>();

/** Where phrases overlap, the one that began last and still goes on is the one. */
export function locatePlayback(segments: Segments, time: number): PlaybackPosition {
  const last = lastStarted(segments, time);
  if (last < 0) return BEFORE_ALL;
  const ends = endsOf(segments);
  for (let index = last; index >= 0 && (ends[index] ?? 0) > time; index -= 1) {
    const segment = segments[index];
    if (segment && segment.end > time) {
      return { segment: index, word: lastStarted(segment.words, time), inGap: false };
    }
  }
  return { segment: last, word: lastStarted(segments[last]?.words ?? [], time), inGap: true };
}

/** For each phrase, when it and all before it are over: no need to look further back than that. */
function endsOf(segments: Segments): readonly number[] {
  let ends = runningEnds.get(segments);
  if (!ends) {
    let latest = 0;
    ends = segments.map(({ end }) => {
      latest = Math.max(latest, end);
      return latest;
    });
    runningEnds.set(segments, ends);
  }
  return ends;
}
