import { expect, test } from 'vitest';
import type { CallAudio } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import type { SpeechEngine, Turn } from '../engine/speech-engine.ts';
import { diarize } from './diarize.ts';
import { roomSpeakers } from './room-speakers.ts';
import { splitBySpeaker } from './split-by-speaker.ts';

/** A voice is the value of its samples: `said` tells who speaks in which second. */
function audioOf(said: readonly number[]): CallAudio {
  const pcm: CallAudio['pcm'] = (_, from, to) => {
    const first = Math.max(0, Math.floor(from));
    const last = Math.min(said.length * SAMPLE_RATE, Math.ceil(to));
    return Int16Array.from(
      { length: Math.max(0, last - first) },
      (_value, at) => said[Math.floor((first + at) / SAMPLE_RATE)] ?? 0,
    );
  };
  return {
    frames: said.length * SAMPLE_RATE,
    pcm,
    samples: (channel, from, to) => Float32Array.from(pcm(channel, from, to)),
  };
}

/** Numbers the speakers anew each time, in the order in which they speak. */
function engineWith(print: SpeechEngine['voiceprint']): SpeechEngine {
  return {
    speech: () => [],
    speakers(samples) {
      const known: number[] = [];
      const turns: Turn[] = [];
      for (let start = 0; start * SAMPLE_RATE < samples.length; start++) {
        const voice = samples[start * SAMPLE_RATE] ?? 0;
        if (voice === 0) continue;
        if (!known.includes(voice)) known.push(voice);
        turns.push({ start, end: start + 1, speaker: known.indexOf(voice) });
      }
      return turns;
    },
    language: () => null,
    recognize: () => ({ text: '', tokens: [], timestamps: [] }),
    ...(print && { voiceprint: print }),
  };
}

/** Turns voices into directions: the same voice has the same one. */
const byAngle = (samples: Float32Array) => {
  const voice = samples[samples.length >> 1] ?? 0;
  return Float32Array.of(Math.cos(voice), Math.sin(voice));
};
const onProgress = async () => {};

test('knows a speaker again in the next part of a call, and has nothing to do where nobody speaks', async () => {
  const said = [1, 1, 3, 3, 0, 0, 0, 0, 3, 3, 1, 5];
  const speech = [
    { start: 0, end: 4 },
    { start: 8, end: 12 },
  ];
  const shares: number[] = [];
  const options = {
    windowSeconds: 4,
    onProgress: async (done: number) => void shares.push(done),
  };
  const speakersWith = async (engine: SpeechEngine) =>
    (await diarize(audioOf(said), speech, { ...options, engine })).map(({ speaker }) => speaker);
  expect(await speakersWith(engineWith(byAngle))).toEqual([0, 0, 1, 1, 1, 1, 0, 2]);
  expect(shares).toEqual([0.5, 1]);
  expect(await speakersWith(engineWith(undefined))).toEqual([0, 0, 1, 1, 2, 2, 3, 4]);
});

const turns = (...runs: readonly (readonly [start: number, end: number, speaker: number])[]) =>
  runs.map(([start, end, speaker]) => ({ start, end, speaker }));

test.each([
  [
    'keeps a short answer',
    turns([0, 3, 1], [3, 4.2, 0], [4.2, 7, 1]),
    [
      [3, 1],
      [4.2, 0],
      [7, 1],
    ],
  ],
  ['drops a scrap', turns([0, 3, 1], [3, 3.5, 0], [3.5, 7, 1]), [[7, 1]]],
  ['gives a scrap at the start to what follows', turns([0, 0.4, 0], [0.4, 7, 1]), [[7, 1]]],
  ['takes the nearest speaker when nobody was told apart', turns([-9, -5, 1], [8, 9, 2]), [[7, 2]]],
  ['has one speaker without any turns', [], [[7, 0]]],
])('%s in a phrase', (_, found, pieces) => {
  const split = splitBySpeaker({ start: 0, end: 7 }, found);
  expect(split.map(({ end, speaker }) => [Math.round(end * 10) / 10, speaker])).toEqual(pieces);
  expect(split[0]?.start).toBe(0);
});

const LOUD = 10_000;
const repeat = (voice: number, seconds: number) => Array<number>(seconds).fill(voice);

test.each<[string, number[], SpeechEngine['voiceprint'], string[]]>([
  [
    'a quiet voice farther away',
    [...repeat(LOUD, 15), ...repeat(LOUD * 0.5, 8)],
    undefined,
    ['me', 'r1'],
  ],
  ['nearly the same loudness', [...repeat(LOUD, 15), ...repeat(LOUD * 0.7, 8)], undefined, ['me']],
  ['a few words', [...repeat(LOUD, 18), ...repeat(LOUD * 0.1, 4)], undefined, ['me']],
  ['little speech in all', [...repeat(LOUD, 10), ...repeat(LOUD * 0.1, 9)], undefined, ['me']],
  [
    'a voice as loud, but another',
    [...repeat(LOUD, 15), ...repeat(LOUD + 2, 8)],
    byAngle,
    ['me', 'r1'],
  ],
  [
    'a long whisper before the user',
    [...repeat(100, 30), ...repeat(LOUD, 15)],
    undefined,
    ['r1', 'me'],
  ],
])('tells the user from others in the room by %s', async (_, said, print, speakers) => {
  const speech = [{ start: 0, end: said.length }];
  const engine = engineWith(print);
  const pieces = await roomSpeakers(audioOf(said), speech, { engine, onProgress });
  expect(pieces.map(({ speaker }) => speaker)).toEqual(speakers);
});
