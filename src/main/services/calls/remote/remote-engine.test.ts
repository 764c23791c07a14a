import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startJobService } from '../../../../../stand-ins/web-host/job-service.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { resultOf } from './job-result.ts';
import { RemoteEngine, type RemoteJobRequest } from './remote-engine.ts';

async function serviceAndEngine(options = {}) {
  const service = await startJobService();
  onTestFinished(() => service[Symbol.asyncDispose]());
  const lines: string[] = [];
  const engine = new RemoteEngine({
    baseUrl: `${service.url}/`,
    key: () => 'tv_key',
    log: line => lines.push(line),
    pollMs: 1,
    retryMs: 1,
    ...options,
  });
  const file = join(temporaryFolder(), 'audio.wav');
  writeFileSync(file, 'RIFF');
  const jobs: string[] = [];
  const request: RemoteJobRequest = {
    key: 'call:1',
    file,
    jobId: null,
    signal: new AbortController().signal,
    onJob: id => jobs.push(id),
    onProgress() {},
  };
  return { service, engine, request, jobs, lines };
}

test('a call is uploaded once, whoever asks again for it', async () => {
  const { service, engine, request, jobs } = await serviceAndEngine();
  const first = await engine.transcribe(request);
  expect(first.segments.map(({ text }) => text)).toEqual(['Four bytes were heard.']);
  expect(await engine.transcribe(request)).toEqual(first);
  expect(await engine.transcribe({ ...request, jobId: jobs[0] ?? null })).toEqual(first);
  expect(service.uploads).toEqual(['call:1']);
});

test('a busy service, a lost job and one that knows no keys delay a call and lose nothing', async () => {
  const { service, engine, request } = await serviceAndEngine();
  service.answerNext(503, 405);
  service.loseJobs(1);
  const { segments } = await engine.transcribe(request);
  expect(segments).toHaveLength(1);
  expect(service.uploads.length).toBe(2);
});

test('a service that keeps losing jobs is not flooded with uploads', async () => {
  const { service, engine, request, lines } = await serviceAndEngine({ maxMs: 300, retryMs: 40 });
  service.loseJobs(1000);
  await expect(engine.transcribe(request)).rejects.toThrow('server-unavailable');
  expect(service.uploads.length).toBeLessThan(8);
  expect(lines.at(-1)).toContain('giving up');
});

test.each([
  [401, 'server-auth'],
  [402, 'server-balance'],
  [413, 'remote-too-large'],
  [500, 'remote-failed'],
])('status %i ends a call with "%s"', async (status, code) => {
  const { service, engine, request } = await serviceAndEngine();
  service.answerNext(404, status);
  await expect(engine.transcribe(request)).rejects.toMatchObject({ code, status });
});

test('a job that stands still is given up and removed', async () => {
  const { service, engine, request } = await serviceAndEngine({ stallMs: 100 });
  service.standStill();
  await expect(engine.transcribe(request)).rejects.toThrow('server-unavailable');
  await expect.poll(() => service.removed).toHaveLength(1);
});

test('nothing that a service answers is taken on trust', () => {
  const segment = (speaker: string, more = {}) => ({
    speaker,
    text: 'x',
    start: 0,
    end: 1,
    ...more,
  });
  const result = resultOf({
    segments: [
      segment('s2', { id: 'seg-1234567', text: 'a'.repeat(20_000), start: 'soon' }),
      'nothing',
      segment('r1'),
      segment('me'),
      segment('<b>', { id: 'seg-9' }),
    ],
    speakers: [{ id: 's2' }, { id: 's7' }],
  });
  expect(result?.speakers.map(({ id }) => id)).toEqual(['me', 's2', 'r1', 's1']);
  expect(result?.segments.map(({ id }) => id)).toEqual(['seg-1', 'seg-2', 'seg-3', 'seg-9']);
  expect(result?.segments[0]).toMatchObject({ start: 0, text: 'a'.repeat(10_000) });
  expect(resultOf({ text: 'no segments' })).toBeNull();
});
