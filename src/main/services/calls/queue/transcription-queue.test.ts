import { writeFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { callRecord, transcript } from '../../../../../test/support/records/calls.ts';
import { noSummaries } from '../../../../../test/support/sound/absent-call-parts.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { TranscriptResult } from '../../../../domain/calls/transcript.ts';
import type { TranscriptionEvent } from '../../../../domain/calls/transcription-state.ts';
import { RecordingArchive } from '../library/recording-archive.ts';
import { CallStore } from '../store/call-store.ts';
import type { OnStage } from '../worker/worker-protocol.ts';
import { TranscriptionQueue } from './transcription-queue.ts';

interface Job {
  readonly id: string;
  readonly onStage: OnStage;
  readonly signal: AbortSignal;
  readonly done: PromiseWithResolvers<TranscriptResult>;
}

const RESULT: TranscriptResult = {
  segments: transcript('me: Shall we begin the weekly meeting?', 's1: Yes.'),
  speakers: ['me', 's1', 's2'].map(id => ({ id, name: null })),
  language: 'en',
  durationSec: 0.3,
};

test('calls are transcribed one at a time, the oldest first, and each shows how far it is', async () => {
  const { queue, store, jobs, add, awake } = await queueOf();
  const newer = add({ startedAt: 2000 });
  const older = add({ startedAt: 1000, appName: 'Zoom' });
  const done = Promise.all([queue.pump(), queue.pump()]);
  const first = await jobs.next();
  expect([first.id, queue.current(), awake.size]).toEqual([older, older, 1]);
  first.onStage('recognize', 0.5);
  expect(store.get(older)).toMatchObject({
    status: 'transcribing',
    stage: 'recognize',
    progress: 0.475,
  });
  const added = add({ startedAt: 1500 });
  first.done.resolve(RESULT);
  const second = await jobs.next();
  second.done.reject(new Error('no idea'));
  const third = await jobs.next();
  third.done.reject(new Error('models-missing'));
  await done;
  expect([second.id, third.id, awake.size]).toEqual([added, newer, 0]);
  expect(store.get(older)).toMatchObject({
    status: 'ready',
    title: 'Zoom · Shall we begin the weekly meeting',
    speakerCount: 2,
    durationSec: 10,
    stage: null,
    progress: null,
  });
  expect(store.get(added)).toMatchObject({ status: 'failed', error: 'failed' });
  expect(store.get(newer)).toMatchObject({ status: 'failed', error: 'models-missing' });
});

test('a call that is removed meanwhile ends its work, and the next one begins', async () => {
  const { queue, store, jobs, add, events } = await queueOf();
  const removed = add({ startedAt: 1 });
  const next = add({ startedAt: 2 });
  const done = queue.pump();
  const { signal, done: work } = await jobs.next();
  const removal = store.remove(removed, () => queue.cancel(removed));
  expect(signal.aborted).toBe(true);
  work.reject(new Error('cancelled'));
  await removal;
  const second = await jobs.next();
  expect([second.id, store.has(removed)]).toEqual([next, false]);
  second.done.resolve(RESULT);
  await done;
  const told = events.map(event => event.type === 'call' && event.call);
  expect(told).not.toContainEqual(expect.objectContaining({ status: 'failed' }));
});

test('with damaged models one call fails, and the others wait until they are mended', async () => {
  const { queue, store, jobs, add, state } = await queueOf();
  const failed = add({ startedAt: 1 });
  const waiting = add({ startedAt: 2 });
  const done = queue.pump();
  (await jobs.next()).done.reject(new Error('models-missing'));
  await done;
  const statuses = () => [failed, waiting].map(id => store.get(id)?.status);
  expect(statuses()).toEqual(['failed', 'queued']);
  state.isDistrusted = false;
  const mended = queue.pump();
  (await jobs.next()).done.resolve(RESULT);
  await mended;
  expect(statuses()).toEqual(['failed', 'ready']);
});

test('a title that the user gives while a model looks for one stays', async () => {
  const asked = Promise.withResolvers<string | null>();
  const title = vi.fn(() => asked.promise);
  const { queue, store, jobs, add } = await queueOf(title);
  const id = add({});
  const done = queue.pump();
  (await jobs.next()).done.resolve(RESULT);
  await vi.waitFor(() => expect(title).toHaveBeenCalled());
  store.edit(id, { title: 'Mine', titleEdited: true });
  asked.resolve('Theirs');
  await done;
  expect(store.get(id)).toMatchObject({ status: 'ready', title: 'Mine' });
});

test('an application that closes leaves the call to the next start', async () => {
  const { queue, store, jobs, add, state } = await queueOf();
  const id = add({});
  const done = queue.pump();
  const { done: work } = await jobs.next();
  state.isClosing = true;
  queue.abort();
  work.reject(new Error('worker-closed'));
  await done;
  expect(store.get(id)).toMatchObject({ status: 'transcribing', error: null });
});

async function queueOf(title: () => Promise<string | null> = async () => null) {
  const events: TranscriptionEvent[] = [];
  const state = { isClosing: false, isDistrusted: false };
  const part = { log() {}, now: Date.now, closing: () => state.isClosing };
  const store = await CallStore.open({
    ...part,
    dir: temporaryFolder(),
    emit: event => events.push(event),
  });
  const archive = new RecordingArchive({
    ...part,
    store,
    unserve() {},
    codec: null,
    inUse: () => false,
  });
  const jobs = new JobLine();
  const awake = new Set<symbol>();
  const queue = new TranscriptionQueue({
    ...part,
    store,
    archive,
    summaries: noSummaries,
    serverOffer: () => null,
    serverTranscribe: () => Promise.reject(new Error('nobody is asked')),
    models: {
      usable: () => !state.isDistrusted,
      root: () => 'models',
      distrust() {
        state.isDistrusted = true;
      },
    },
    speech: {
      transcribe({ id }, onStage, signal) {
        const done = Promise.withResolvers<TranscriptResult>();
        jobs.add({ id, onStage, signal, done });
        return done.promise;
      },
    },
    threads: 1,
    title,
    keepAwake() {
      const block = Symbol();
      awake.add(block);
      return () => awake.delete(block);
    },
  });
  const add = (fields: Partial<CallRecord>) => {
    const call = callRecord(fields);
    store.createDir(call.id);
    writeFileSync(store.audioFile(call.id), '');
    store.put(call);
    return call.id;
  };
  return { queue, store, jobs, add, awake, events, state };
}

/** What the worker is asked for, in its order. */
class JobLine {
  readonly #jobs: Job[] = [];

  add(job: Job): void {
    this.#jobs.push(job);
  }

  async next(): Promise<Job> {
    await expect.poll(() => this.#jobs.length).toBeGreaterThan(0);
    const job = this.#jobs.shift();
    if (!job) throw new Error('no job');
    return job;
  }
}
