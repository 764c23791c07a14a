import { execFile } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import { readWavInfo, WavReader } from '../call-audio.ts';
import { BYTES_PER_SAMPLE, SAMPLE_RATE, wavHeader } from '../call-wav.ts';
import { decodeOggToWav, encodeWavToOgg } from './ogg-opus.ts';
import { oggPackets } from './ogg-pages.ts';
import { packStreams, unpackStreams } from './opus-packets.ts';

const run = promisify(execFile);

/** Two voices that nobody takes for each other: one rises while the other falls. */
function recording(frames: number, channels = 2, sampleRate = SAMPLE_RATE): string {
  const file = join(temporaryFolder(), 'audio.wav');
  const samples = new Int16Array(frames * channels);
  let phase = 0;
  for (let frame = 0; frame < frames; frame += 1) {
    const place = (frame % SAMPLE_RATE) / SAMPLE_RATE;
    phase += 0.1 + 0.1 * place;
    for (let channel = 0; channel < channels; channel += 1) {
      const pitch = channel === 0 ? phase : phase * 2.5;
      samples[frame * channels + channel] =
        9000 * (channel === 0 ? place : 1 - place) * Math.sin(pitch);
    }
  }
  const header = wavHeader(samples.length * BYTES_PER_SAMPLE, channels, sampleRate);
  writeFileSync(file, Buffer.concat([header, new Uint8Array(samples.buffer)]));
  return file;
}

/** How much two sounds are one, from -1 to 1. */
function likeness(a: Int16Array, b: Int16Array): number {
  let [both, ofA, ofB] = [0, 0, 0];
  for (const [at, sample] of a.entries()) {
    const other = b[at] ?? 0;
    both += sample * other;
    ofA += sample ** 2;
    ofB += other ** 2;
  }
  return both / Math.sqrt(ofA * ofB);
}

test.each([
  [0, [312]],
  [320, [1272]],
  [16_000, [48_000, 48_312]],
  [50_001, [48_000, 96_000, 144_000, 150_315]],
])('%i samples of both sides come back, each in its place', (frames, granules) => {
  const wav = recording(frames);
  const ogg = `${wav}.ogg`;
  const back = `${wav}.back`;
  expect(encodeWavToOgg(wav, ogg)).toBe(readFileSync(ogg).length);
  const packets = [...oggPackets(readFileSync(ogg))].slice(2);
  expect([...new Set(packets.map(packet => packet.granule))]).toEqual(granules);
  expect(packets.findIndex(packet => packet.isLast)).toBe(packets.length - 1);

  expect(decodeOggToWav(ogg, back)).toBe(frames / SAMPLE_RATE);
  const [before, after] = [WavReader.open(wav), WavReader.open(back)];
  expect(after.frames).toBe(frames);
  if (frames > SAMPLE_RATE) {
    for (const side of ['me', 'them'] as const) {
      const heard = after.pcm(side, 0, frames);
      expect(likeness(before.pcm(side, 0, frames), heard)).toBeGreaterThan(0.95);
    }
  }
  before.close();
  after.close();
});

test('other programs find the file in order, and as long as the recording', async () => {
  const wav = recording(50_001);
  const ogg = `${wav}.ogg`;
  encodeWavToOgg(wav, ogg);
  const { stdout, stderr } = await run('opusinfo', [ogg]);
  expect(stdout + stderr).not.toMatch(/warning|error/i);
  await run('opusdec', ['--rate', '48000', ogg, `${ogg}.wav`]);
  expect(readWavInfo(`${ogg}.wav`)?.dataBytes).toBe(50_001 * 3 * 2 * BYTES_PER_SAMPLE);
});

test('one side alone goes as an ordinary file, which no call is made of', async () => {
  const wav = recording(20_000, 1);
  const ogg = `${wav}.ogg`;
  encodeWavToOgg(wav, ogg);
  const { stdout, stderr } = await run('opusinfo', [ogg]);
  expect(stdout + stderr).toMatch(/Playback length: 0m:01\.25/);
  expect(() => decodeOggToWav(ogg, `${ogg}.wav`)).toThrow('audio-unreadable');
});

test('what is damaged is refused, and leaves no file behind', () => {
  const wav = recording(40_000);
  const ogg = `${wav}.ogg`;
  encodeWavToOgg(wav, ogg);
  const whole = readFileSync(ogg);
  for (const place of [30, 200, whole.length - 10]) {
    const damaged = Buffer.from(whole);
    damaged[place] = (damaged[place] ?? 0) ^ 1;
    writeFileSync(ogg, damaged);
    expect(() => decodeOggToWav(ogg, `${ogg}.wav`)).toThrow('audio-unreadable');
  }
  expect(() => encodeWavToOgg(recording(100, 2, 44_100), `${wav}.other`)).toThrow(
    'audio-unreadable',
  );
  expect(readdirSync(join(wav, '..')).sort()).toEqual(['audio.wav', 'audio.wav.ogg']);
});

/** Packets as other encoders write them too; the first byte's low bits tell the layout. */
test.each([
  ['one frame', [0, ...bytes(300)]],
  ['two equal frames', [1, ...bytes(8)]],
  ['two frames', [2, 3, ...bytes(3), ...bytes(255)]],
  ['three equal frames, padded', [3, 0x43, 2, ...bytes(9), 0, 0]],
  ['three frames, padded', [3, 0xc3, 1, 2, 253, 1, ...bytes(2), ...bytes(257), ...bytes(4), 0]],
  ['an empty frame', [0]],
])('a packet with %s is found again before that of the other side', (_, packet) => {
  const first = Uint8Array.from(packet);
  const second = Uint8Array.of(0, 7, 7);
  const [a, b] = unpackStreams(packStreams(first, second));
  expect([[...a], [...b]]).toEqual([[...first], [...second]]);
});

function bytes(length: number): number[] {
  return Array.from({ length }, (_, index) => (index * 7) % 251);
}
