import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  HEARD_OTHERWISE,
  HEARD_RUSSIAN,
  installSmallModels,
} from '../../../../../../test/support/speech/model-set.ts';
import { voices } from '../../../../../../test/support/speech/voices.ts';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import { defaultThreads } from './default-threads.ts';
import { measure } from './measure.ts';
import { SherpaEngine } from './sherpa-engine.ts';

function engineIn(folder: string): SherpaEngine {
  installSmallModels(folder);
  return new SherpaEngine(folder, 1);
}

test('hears speech, speakers, languages and words with the real library', () => {
  const engine = engineIn(temporaryFolder());
  const sound = voices(30, [
    { from: 1, to: 5, speaker: 0 },
    { from: 8, to: 12, speaker: 1 },
    { from: 15, to: 28, speaker: 0 },
  ]);
  const round = ({ start, end }: { start: number; end: number }) => [
    Math.round(start),
    Math.round(end),
  ];
  expect(engine.speech([sound.subarray(0, 100_000), sound.subarray(100_000)]).map(round)).toEqual([
    [1, 5],
    [8, 12],
    [15, 28],
  ]);
  const speakers = engine.speakers(sound).map(turn => [...round(turn), turn.speaker]);
  expect(speakers).toEqual([
    [1, 5, 0],
    [8, 12, 1],
    [15, 28, 0],
  ]);
  expect(engine.language(sound)).toBe('ru');
  expect(engine.recognize('gigaam', sound).text).toBe(HEARD_RUSSIAN);
  expect(engine.recognize('parakeet', sound)).toMatchObject({
    text: HEARD_OTHERWISE,
    tokens: [' Hello', ' there', ',', ' fr', 'iend', '.'],
  });
  expect(engine.speech([])).toEqual([]);
  expect(measure(engine)).toBeGreaterThan(0);
});

test('cuts speech without a pause into parts that can be recognised, and loses nothing', () => {
  const engine = engineIn(temporaryFolder());
  const stretches = engine.speech([voices(82, [{ from: 1, to: 80 }])]);
  expect(stretches.length).toBeGreaterThan(3);
  for (const [index, { start, end }] of stretches.entries()) {
    expect(end - start).toBeLessThanOrEqual(20);
    expect(start).toBe(stretches[index - 1]?.end ?? start);
  }
  expect(stretches.at(-1)?.end).toBeCloseTo(80, 0);
});

test('refuses a damaged detector, which would hear nothing', () => {
  const folder = temporaryFolder();
  const engine = engineIn(folder);
  const detector = join(folder, 'vad/silero_vad.onnx');
  writeFileSync(detector, readFileSync(detector).fill(0, 5000, 6000));
  expect(() => engine.speech([voices(2, [])])).toThrow('models-missing');
});

test.each([
  [1, 1],
  [3, 2],
  [5, 3],
  [16, 4],
])('of %i processors it uses %i', (processors, threads) => {
  expect(defaultThreads(processors)).toBe(threads);
});
