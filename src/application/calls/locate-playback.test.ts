import { expect, test } from 'vitest';
import type { TranscriptSegment } from '../../domain/calls/transcript.ts';
import { locatePlayback } from './locate-playback.ts';

const phrase = (start: number, end: number, ...words: number[]): TranscriptSegment => ({
  id: `seg-${start}`,
  speaker: 'me',
  start,
  end,
  text: '',
  words: words.map(start => ({ text: 'word', start, end: start + 1 })),
});
const SEGMENTS = [phrase(1, 10, 1, 4, 8), phrase(5, 7, 5, 6), phrase(20, 25, 21)];

test.each([
  ['before everything', 0.5, { segment: -1, word: -1, inGap: true }],
  ['in a phrase', 4.5, { segment: 0, word: 1, inGap: false }],
  ['where two speak, in the later one', 6, { segment: 1, word: 1, inGap: false }],
  ['back in the longer one', 8, { segment: 0, word: 2, inGap: false }],
  ['in silence, after the last that began', 12, { segment: 1, word: 1, inGap: true }],
  ['before the first word of a phrase', 20.5, { segment: 2, word: -1, inGap: false }],
])('%s', (_, time, position) => {
  expect(locatePlayback(SEGMENTS, time)).toEqual(position);
});
