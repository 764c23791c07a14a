import { once } from 'node:events';
import { closeSync, existsSync, ftruncateSync, openSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { forkWorker, type WorkerProcess } from '../../../../shell/system/worker-process.ts';
import { FRAME_BYTES, SAMPLE_RATE, WAV_HEADER_BYTES, wavHeader } from '../audio/call-wav.ts';
import { WorkerClient } from './worker-client.ts';

const PROGRAM = fileURLToPath(new URL('./transcription-worker.ts', import.meta.url));

function startClient({ modulePath = PROGRAM, idleMs = 60_000, stallMs = 60_000 } = {}) {
  const processes: WorkerProcess[] = [];
  const words = new EventTarget();
  const lines: string[] = [];
  const client = new WorkerClient({
    modulePath,
    fork(...call) {
      const worker = forkWorker(...call);
      processes.push(worker);
      const number = processes.length;
      worker.onMessage(() => words.dispatchEvent(new Event(`from ${number}`)));
      return worker;
    },
    log: line => lines.push(line),
    idleMs,
    stallMs,
  });
  onTestFinished(() => client.dispose());
  /** Waits until the process, counted from 1, is in the middle of a job. */
  const atWork = (number: number) => once(words, `from ${number}`);
  return { client, processes, lines, atWork };
}

/** Of silence, which takes no room on the disk. */
function recording(seconds: number): string {
  const file = join(temporaryFolder(), 'audio.wav');
  const fd = openSync(file, 'w');
  const bytes = seconds * SAMPLE_RATE * FRAME_BYTES;
  writeSync(fd, wavHeader(bytes));
  ftruncateSync(fd, WAV_HEADER_BYTES + bytes);
  closeSync(fd);
  return file;
}

function encodeJob(id: string, seconds: number) {
  const file = recording(seconds);
  return { id, file, out: `${file}.ogg` };
}

const HOURS = 8 * 3600;

test('one process does the jobs in turn, tells what fails, and ends when there are no more', async () => {
  const { client, processes, lines } = startClient({ idleMs: 1 });
  const first = encodeJob('first', 2);
  const [bytes, broken, again] = await Promise.allSettled([
    client.encode(first),
    client.decode({ id: 'broken', file: first.file, out: `${first.out}.wav` }),
    client.encode(encodeJob('again', 1)),
  ]);
  expect(bytes).toMatchObject({ status: 'fulfilled', value: expect.any(Number) });
  expect(broken).toMatchObject({ reason: { message: 'audio-unreadable' } });
  expect(again).toMatchObject({ status: 'fulfilled' });
  expect(processes).toHaveLength(1);
  await expect.poll(() => lines).toContain('transcription worker: idle, stopping');
  expect(await client.encode(encodeJob('later', 1))).toBeGreaterThan(0);
  expect(processes).toHaveLength(2);
});

test('a job whose process was killed is tried once more', async () => {
  const { client, processes, atWork } = startClient();
  const job = encodeJob('lost', HOURS);
  const lost = client.encode(job).catch(error => error.message);
  await atWork(1);
  processes[0]?.kill();
  await atWork(2);
  processes[1]?.kill();
  expect(await lost).toBe('worker-crashed');
  expect(existsSync(job.out)).toBe(false);
  expect(await client.encode(encodeJob('next', 1))).toBeGreaterThan(0);
});

test('a cancelled job takes its process along, and those that wait go on', async () => {
  const { client, processes, atWork } = startClient();
  const [running, waiting] = [new AbortController(), new AbortController()];
  const stopped = client.encode(encodeJob('running', HOURS), running.signal);
  const given = client.encode(encodeJob('waiting', HOURS), waiting.signal);
  const next = client.encode(encodeJob('next', 1));
  await atWork(1);
  waiting.abort();
  await expect(given).rejects.toThrow('cancelled');
  expect(processes).toHaveLength(1);
  running.abort();
  await expect(stopped).rejects.toThrow('cancelled');
  expect(await next).toBeGreaterThan(0);
  expect(processes).toHaveLength(2);
});

test('a process that says nothing for too long counts as crashed', async () => {
  const { client, lines } = startClient({
    modulePath: fileURLToPath(new URL('./fixtures/silent-worker.ts', import.meta.url)),
    stallMs: 20,
  });
  await expect(client.encode(encodeJob('stuck', 1))).rejects.toThrow('worker-crashed');
  expect(lines).toHaveLength(4);
});

test('the end of the client ends all jobs', async () => {
  const { client, atWork } = startClient();
  const jobs = [encodeJob('running', HOURS), encodeJob('waiting', 1)].map(job =>
    client.encode(job),
  );
  await atWork(1);
  client.dispose();
  for (const job of [...jobs, client.encode(encodeJob('late', 1))]) {
    await expect(job).rejects.toThrow('worker-closed');
  }
});
