import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { WavReader } from './call-audio.ts';
import { repairWav, wavHeader } from './call-wav.ts';
import { splitToMonoFiles } from './split-tracks.ts';

const noAbort = new AbortController().signal;

function fileOf(header: Uint8Array, samples: readonly number[], torn = 0): string {
  const path = join(temporaryFolder(), 'call.wav');
  const data = Buffer.from(Int16Array.from(samples).buffer);
  writeFileSync(path, Buffer.concat([header, data, Buffer.alloc(torn, 1)]));
  return path;
}

function reading(path: string): WavReader {
  const reader = WavReader.open(path);
  onTestFinished(() => reader.close());
  return reader;
}

/** What encoders write between the format and the sound; its odd length is padded. */
function withNotes(header: Uint8Array, length: number): Uint8Array {
  const notes = Buffer.alloc(8 + length + (length % 2));
  notes.write('LIST', 'latin1');
  notes.writeUInt32LE(length, 4);
  return Buffer.concat([header.subarray(0, 36), notes, header.subarray(36)]);
}

test('both sides are read at any place, also from a recording that was cut short', () => {
  const audio = reading(fileOf(withNotes(wavHeader(0), 3), [1, -1, 2, -2, 3, -32_768, 4, -4], 3));
  expect(audio.frames).toBe(4);
  expect([...audio.pcm('me', 1.5, 3.2)]).toEqual([2, 3, 4]);
  expect([...audio.pcm('them', -5, 99)]).toEqual([-1, -2, -32_768, -4]);
  expect([...audio.samples('them', 2, 3)]).toEqual([-1]);
  expect([...audio.pcm('me', 3, 1)]).toEqual([]);
});

test('a file with one side has that of the others', async () => {
  const path = fileOf(wavHeader(4, 1), [700, 800]);
  const audio = reading(path);
  expect([[...audio.pcm('me', 0, 2)], [...audio.pcm('them', 0, 2)]]).toEqual([
    [0, 0],
    [700, 800],
  ]);
  expect(await splitToMonoFiles(path, temporaryFolder(), noAbort)).toMatchObject({ me: null });
});

test.each([
  ['another rate', wavHeader(8, 2, 44_100), 'audio-sample-rate'],
  ['three channels', wavHeader(12, 3), 'audio-unreadable'],
  ['sound too far behind', withNotes(wavHeader(8), 5000), 'audio-unreadable'],
  ['something else', Buffer.from('ID3 and so on'), 'audio-unreadable'],
])('a file with %s is refused', async (_, header, reason) => {
  const path = fileOf(header, [1, 2, 3, 4, 5, 6]);
  expect(() => WavReader.open(path)).toThrow(reason);
  const folder = temporaryFolder();
  await expect(splitToMonoFiles(path, folder, noAbort)).rejects.toThrow(reason);
  expect(existsSync(join(folder, 'track-them.wav'))).toBe(false);
});

test('the sides become files of their own, but for one that is silent', async () => {
  const folder = temporaryFolder();
  const path = fileOf(wavHeader(12), [100, 64, -200, -64, 300, 0]);
  const split = await splitToMonoFiles(path, folder, noAbort);
  const me = join(folder, 'track-me.wav');
  expect(split).toEqual({ me, them: null, seconds: 3 / 16_000 });
  const expected = [wavHeader(6, 1), new Uint8Array(Int16Array.of(100, -200, 300).buffer)];
  expect(readFileSync(me)).toEqual(Buffer.concat(expected));
  expect(existsSync(join(folder, 'track-them.wav'))).toBe(false);
});

test.each([
  ['with a torn end', wavHeader(0), [1, 2, 3, 4], 3, 2 / 16_000],
  ['without a whole header', new Uint8Array(20), [], 0, 0],
])('a recording %s gets its true size', async (_, header, samples, torn, seconds) => {
  const path = fileOf(header, samples, torn);
  expect(await repairWav(path)).toBe(seconds);
  const data = new Uint8Array(Int16Array.from(samples).buffer);
  expect(readFileSync(path)).toEqual(Buffer.concat([wavHeader(data.length), data]));
});
