import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  HEARD_RUSSIAN,
  installSmallModels,
} from '../../../../../../test/support/speech/model-set.ts';
import { interleaved, voices } from '../../../../../../test/support/speech/voices.ts';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import { wavHeader } from '../../audio/call-wav.ts';
import { runPipeline } from './run-pipeline.ts';

test('tells who said what and when, and leaves out what the microphone heard of the others', async () => {
  const folder = temporaryFolder();
  installSmallModels(join(folder, 'models'));
  const them = voices(40, [
    { from: 1, to: 5, speaker: 1, pitch: 200 },
    { from: 7, to: 11, speaker: 2 },
    { from: 20, to: 24, speaker: 1, pitch: 200 },
  ]);
  const me = voices(40, [
    { from: 13, to: 17 },
    { from: 28, to: 32 },
  ]);
  // The loudspeakers are heard a quarter of a second later.
  for (let at = 4000; at < me.length; at++) me[at] = (me[at] ?? 0) + 0.3 * (them[at - 4000] ?? 0);
  const wavPath = join(folder, 'audio.wav');
  const pcm = interleaved(me, them);
  writeFileSync(wavPath, Buffer.concat([wavHeader(pcm.byteLength), new Uint8Array(pcm.buffer)]));
  const fractions: number[] = [];
  const transcript = await runPipeline({
    wavPath,
    modelsDir: join(folder, 'models'),
    threads: 1,
    onProgress: (_, fraction) => fractions.push(fraction),
  });
  expect(
    transcript.segments.map(({ speaker, start, end }) => [
      speaker,
      Math.round(start),
      Math.round(end),
    ]),
  ).toEqual([
    ['s1', 1, 5],
    ['s2', 7, 11],
    ['me', 13, 17],
    ['s1', 20, 24],
    ['me', 28, 32],
  ]);
  expect(transcript.segments[0]?.text).toBe(HEARD_RUSSIAN);
  expect(transcript).toMatchObject({ language: 'ru', durationSec: 40 });
  expect(fractions).toEqual(fractions.toSorted((a, b) => a - b));
  expect(fractions.at(-1)).toBe(1);
  expect(readdirSync(folder).toSorted()).toEqual(['audio.wav', 'models']);
});
