import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { installSmallModels } from '../../../../../../test/support/speech/model-set.ts';
import { voices } from '../../../../../../test/support/speech/voices.ts';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import type { LiveSegment } from '../../../../../domain/calls/recording.ts';
import { forkWorker, type WorkerProcess } from '../../../../../shell/system/worker-process.ts';
import { toPcm } from '../../audio/call-audio.ts';
import { startLive } from './start-live.ts';

const PROGRAM = fileURLToPath(import.meta.resolve('../../worker/transcription-worker.ts'));

function draft(models: string) {
  const segments: LiveSegment[] = [];
  const lines: string[] = [];
  const processes: WorkerProcess[] = [];
  const ends: (number | null)[] = [];
  const live = startLive('call-1', {
    fork(...call) {
      const worker = forkWorker(...call);
      worker.onExit(code => ends.push(code));
      processes.push(worker);
      return worker;
    },
    workerPath: PROGRAM,
    models,
    onSegment: segment => segments.push(segment),
    log: line => lines.push(line),
    batchMs: 10,
    drainMs: 60_000,
  });
  return { live, segments, lines, processes, ends };
}

test('a process of its own hears both sides, also what was said last', async () => {
  const models = temporaryFolder();
  installSmallModels(models);
  const { live, segments, lines, processes } = draft(models);
  const bytes = (samples: Float32Array) => new Uint8Array(toPcm(samples).buffer);
  live.push('me', bytes(voices(8, [{ from: 1, to: 3 }])));
  live.push('them', bytes(voices(8, [{ from: 5, to: 8 }])));
  live.stop();
  await expect.poll(() => segments.map(({ channel }) => channel)).toEqual(['me', 'them']);
  expect(lines).toEqual([]);
  processes[0]?.kill();
});

test('a draft that fails or ends is told once, and disturbs nobody', async () => {
  const failed = draft(temporaryFolder());
  await expect.poll(() => failed.ends).toHaveLength(1);
  expect(failed.lines).toEqual(['transcription live: failed: models-missing']);

  const models = temporaryFolder();
  installSmallModels(models);
  const killed = draft(models);
  killed.processes[0]?.kill();
  await expect.poll(() => killed.lines).toHaveLength(1);
  expect(killed.lines[0]).toContain('the recording goes on without the draft');
  killed.live.push('me', new Uint8Array(100));
  killed.live.stop();
  expect(killed.lines).toHaveLength(1);
});
