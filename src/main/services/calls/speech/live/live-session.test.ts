import { setImmediate as turn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import {
  HEARD_OTHERWISE,
  installSmallModels,
} from '../../../../../../test/support/speech/model-set.ts';
import { type Speech, voices } from '../../../../../../test/support/speech/voices.ts';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import type { LiveSegment } from '../../../../../domain/calls/recording.ts';
import { toPcm } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { sherpaLiveModels } from './live-models.ts';
import { LiveSession } from './live-session.ts';

const BATCH = 0.3 * SAMPLE_RATE;

/** Hands both sides over as a recording does, with time to recognise in between. */
async function follow(me: Float32Array, them: Float32Array) {
  const folder = temporaryFolder();
  installSmallModels(folder);
  const segments: LiveSegment[] = [];
  const logged: string[] = [];
  const session = new LiveSession(
    sherpaLiveModels(folder, 1),
    segment => segments.push(segment),
    line => logged.push(line),
  );
  const bytes = (samples: Float32Array) => new Uint8Array(toPcm(samples).buffer);
  for (let at = 0; at < me.length; at += BATCH) {
    session.push('me', bytes(me.subarray(at, at + BATCH)));
    session.push('them', bytes(them.subarray(at, at + BATCH)));
    await turn();
  }
  session.stop();
  for (let turns = 0; turns < 5; turns++) await turn();
  expect(logged).toEqual([]);
  expect(session.skipped).toBe(0);
  return segments;
}

test('shows who says what, and takes nothing of the loudspeakers for the user', async () => {
  const theirs: readonly Speech[] = [
    { from: 1, to: 5, pitch: 200 },
    { from: 12, to: 16, pitch: 200 },
  ];
  const them = voices(22, theirs);
  const me = voices(22, [
    { from: 7, to: 10 },
    { from: 18, to: 21 },
  ]);
  for (let at = 1600; at < me.length; at++) me[at] = (me[at] ?? 0) + 0.3 * (them[at - 1600] ?? 0);
  const segments = await follow(me, them);
  expect(
    segments.map(({ id, channel, start, end }) => [
      id,
      channel,
      Math.round(start),
      Math.round(end),
    ]),
  ).toEqual([
    ['live-1', 'them', 1, 5],
    ['live-2', 'me', 7, 10],
    ['live-3', 'them', 12, 16],
    ['live-4', 'me', 18, 21],
  ]);
  expect(segments[0]?.text).toBe(HEARD_OTHERWISE);
});

test('shows a long speech while it goes on, without losing any of it', async () => {
  const me = voices(45, [{ from: 1, to: 43 }]);
  const segments = await follow(me, new Float32Array(me.length));
  expect(segments.length).toBeGreaterThan(3);
  for (const [index, { start, end }] of segments.entries()) {
    expect(end - start).toBeLessThanOrEqual(12);
    const next = segments[index + 1];
    if (next) expect(Math.abs(next.start - end)).toBeLessThan(0.05);
  }
  expect(segments[0]?.start).toBeCloseTo(1, 0);
  expect(segments.at(-1)?.end).toBeCloseTo(43, 0);
});
