import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { voices } from '../../../../../../test/support/speech/voices.ts';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import { type CallAudio, toFloats, toPcm } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { cancelEcho } from './cancel-echo.ts';
import { echoRanges } from './echo-ranges.ts';

const DELAY = 4000;

function callOf(me: Float32Array, them: Float32Array): CallAudio {
  const tracks = { me: toPcm(me), them: toPcm(them) };
  const pcm: CallAudio['pcm'] = (channel, from, to) =>
    tracks[channel].slice(Math.max(0, Math.floor(from)), Math.max(0, Math.ceil(to)));
  return {
    frames: me.length,
    pcm,
    samples: (channel, from, to) => toFloats(pcm(channel, from, to)),
  };
}

test('takes the other side out of the microphone from its first word on, and leaves the user', async () => {
  const them = voices(30, [
    { from: 1, to: 6, pitch: 200 },
    { from: 18, to: 23, pitch: 200 },
  ]);
  const spoken = voices(30, [{ from: 11, to: 15 }]);
  const me = spoken.map((sample, at) => sample + 10 ** (-10 / 20) * (them[at - DELAY] ?? 0));
  const call = callOf(me, them);
  const scratch = join(temporaryFolder(), 'scratch.pcm');
  const { audio, release } = await cancelEcho(call, scratch);
  const level = (track: CallAudio, from: number, to: number) => {
    const samples = track.samples('me', from * SAMPLE_RATE, to * SAMPLE_RATE);
    return 10 * Math.log10(samples.reduce((sum, sample) => sum + sample ** 2, 0));
  };
  const lowered = (from: number, to: number) => level(call, from, to) - level(audio, from, to);
  expect(lowered(1, 7)).toBeGreaterThan(15);
  expect(lowered(18, 24)).toBeGreaterThan(30);
  expect(Math.abs(lowered(11, 15))).toBeLessThan(0.5);
  // The user's words stay where they were.
  const at = 13 * SAMPLE_RATE;
  const cleaned = audio.samples('me', at, at + 1000);
  const off = cleaned.map((sample, index) => sample - (spoken[at + index] ?? 0));
  expect(Math.max(...off.map(Math.abs))).toBeLessThan(0.01);
  expect(audio.samples('me', 0, audio.frames)).toHaveLength(call.frames);
  release();
  expect(existsSync(scratch)).toBe(false);
});

test.each([
  ['the other side is silent', voices(5, [])],
  ['nothing of it is heard', voices(5, [{ from: 0, to: 5, pitch: 200 }])],
])('leaves the call as it is when %s', async (_, them) => {
  const call = callOf(voices(5, []), them);
  const scratch = join(temporaryFolder(), 'scratch.pcm');
  expect((await cancelEcho(call, scratch)).audio).toBe(call);
  expect(existsSync(scratch)).toBe(false);
});

const levels = Array.from(
  { length: 45 },
  (_, at) => 0.1 + 0.05 * Math.sin(at) + 0.02 * Math.cos(at / 3),
);
const later = (by: number, gain: number) => levels.map((_, at) => gain * (levels[at - by] ?? 0.1));

test.each([
  ['follows a little later and quieter', later(4, 0.7), [{ start: 0, end: 2.25 }]],
  ['is much louder', later(4, 2.5), []],
  ['follows too late', later(9, 0.7), []],
  ['is steady', levels.map(() => 0.1), []],
  ['is silent', levels.map(() => 0), []],
])('judges a microphone that %s', (_, microphone, ranges) => {
  expect(echoRanges(microphone, levels)).toEqual(ranges);
});
