import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { wavHeader } from '../../src/main/services/calls/audio/call-wav.ts';
import { encodeWavToOgg } from '../../src/main/services/calls/audio/ogg-opus/ogg-opus.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { interleaved, voices } from '../../test/support/speech/voices.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const SECONDS = 120;
const ROUNDS = 5;

/** Meant to take at most 1.3 times the reference. */
export const compressCall: Benchmark = {
  name: `compress a call of ${SECONDS} s`,
  reference: 'opusenc',
  async measure() {
    using folder = disposableFolder();
    const file = join(folder.path, 'audio.wav');
    const me = voices(SECONDS, [{ from: 0, to: SECONDS / 2 }]);
    const them = voices(SECONDS, [{ from: SECONDS / 2, to: SECONDS, speaker: 1, pitch: 200 }]);
    const pcm = interleaved(me, them);
    writeFileSync(file, Buffer.concat([wavHeader(pcm.byteLength), new Uint8Array(pcm.buffer)]));
    const samples: Sample[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      const ours = await timeOf(async () => encodeWavToOgg(file, join(folder.path, 'ours.ogg')));
      const words = ['--quiet', '--speech', '--comp', '8', '--bitrate', '48', file];
      const reference = await timeOf(async () =>
        execFileSync('opusenc', [...words, join(folder.path, 'reference.ogg')]),
      );
      samples.push({ ours, reference });
    }
    return samples;
  },
};
