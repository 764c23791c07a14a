import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { TranscriptionSnapshot } from '../../src/domain/calls/transcription-state.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const SECONDS = 3600;
const ROUNDS = 3;

/** Meant to take at most 5 times the reference. */
export const importCall: Benchmark = {
  name: 'import an hour of WAV as a call',
  reference: 'sox resamples it',
  async measure(display) {
    using folder = disposableFolder();
    const file = join(folder.path, 'hour.wav');
    const sound = ['-r', '44100', '-c', '2', '-b', '16', file, 'synth', `${SECONDS}`, 'pinknoise'];
    execFileSync('sox', ['-n', ...sound]);
    await using profile = await createAppProfile();
    await using app = await profile.start({ display });
    // Nothing shall transcribe the calls meanwhile: there are no models here.
    await app.call('transcription.setEngine', 'local');
    await app.call('transcription.completeSetup');
    await app.click('Transcription');
    await app.see('Import a recording');

    const samples: Sample[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      const ours = await timeOf(async () => {
        await app.drop([file]);
        await app.see({ css: '.call-row' });
      });
      const { calls } = (await app.call('transcription.state')) as TranscriptionSnapshot;
      for (const { id } of calls) await app.call('transcription.remove', id);
      await app.gone({ css: '.call-row' });
      const resampled = join(folder.path, 'resampled.wav');
      const reference = await timeOf(async () =>
        execFileSync('sox', [file, '-r', '16000', '-c', '1', resampled]),
      );
      samples.push({ ours, reference });
    }
    return samples;
  },
};
