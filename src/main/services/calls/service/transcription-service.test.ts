import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { callRecord, transcript } from '../../../../../test/support/records/calls.ts';
import {
  noQueue,
  noRecording,
  noSummaries,
  noWorker,
} from '../../../../../test/support/sound/absent-call-parts.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { ModelsState } from '../../../../domain/calls/local-engine.ts';
import {
  type CapturePermissions,
  UNSUPPORTED_PERMISSIONS,
} from '../../../../domain/calls/recording.ts';
import type { TranscriptionEvent } from '../../../../domain/calls/transcription-state.ts';
import { noCapture } from '../capture/call-capture.ts';
import { noModels } from '../speech/models/no-models.ts';
import type { RecordingOptions } from './service-parts.ts';
import { TranscriptionService, type TranscriptionServiceOptions } from './transcription-service.ts';

type Refusal = [
  string,
  Partial<CallRecord>,
  (service: TranscriptionService, id: string) => unknown,
];

test.each<Refusal>([
  ['call-ready', { status: 'ready' }, (service, id) => service.retry(id)],
  ['call-busy', { status: 'queued' }, (service, id) => service.retry(id)],
  ['audio-expired', { status: 'failed', audio: 'expired' }, (service, id) => service.retry(id)],
  ['call-busy', { status: 'failed' }, (service, id) => service.summarize(id, null)],
  ['call-recording', { status: 'recording' }, (service, id) => service.archive(id, true)],
  ['call-recording', { status: 'recording' }, (service, id) => service.audioUrl(id)],
  ['audio-expired', { status: 'ready', audio: 'expired' }, (service, id) => service.audioUrl(id)],
  ['unknown-segment', {}, (service, id) => service.updateSegment(id, 'seg-9', 'x')],
  ['unknown-speaker', {}, (service, id) => service.renameSpeaker(id, 's9', 'x')],
])('refuses with "%s" what a call like %o can\'t take', async (code, fields, act) => {
  const { service, add } = await serviceOf();
  const id = add(fields);
  await expect(Promise.try(act, service, id)).rejects.toThrow(code);
});

test('a call that is removed in mid-transcription takes its work and its address along', async () => {
  const { service, add, folderOf, queue, unserved, events } = await serviceOf();
  const id = add({ status: 'transcribing' });
  const folder = folderOf(id);
  queue.cancel = call => {
    expect(existsSync(folder)).toBe(true);
    expect(() => service.rename(call, 'Late')).toThrow('call-busy');
  };
  await service.remove(id);
  expect(existsSync(folder)).toBe(false);
  expect(unserved).toEqual([folder]);
  expect(events.at(-1)).toEqual({ type: 'removed', id });
});

test('an answer of the system that comes late never replaces a newer one', async () => {
  vi.useFakeTimers();
  try {
    const slow = Promise.withResolvers<CapturePermissions>();
    const granted: CapturePermissions = { microphone: 'granted', systemAudio: 'granted' };
    const { service, events } = await serviceOf({
      capture: { permissions: () => slow.promise, request: async () => granted, dispose() {} },
    });
    const state = service.state();
    expect(await service.requestPermission('microphone')).toEqual(granted);
    expect(events.at(-1)).toMatchObject({ type: 'state', snapshot: { permissions: granted } });
    slow.resolve(UNSUPPORTED_PERMISSIONS);
    expect((await state).permissions).toEqual(granted);

    const { service: deaf } = await serviceOf({
      capture: {
        permissions: () => new Promise(() => {}),
        request: async () => granted,
        dispose() {},
      },
    });
    const answer = deaf.state();
    await vi.advanceTimersByTimeAsync(5000);
    expect((await answer).permissions).toEqual(UNSUPPORTED_PERMISSIONS);
  } finally {
    vi.useRealTimers();
  }
});

test('a download sends the whole state only where it turns, and its progress now and then', async () => {
  const models = { now: 0, state: { status: 'missing', total: 9 } as ModelsState };
  const { service, events } = await serviceOf({
    now: () => models.now,
    models: { ...noModels, state: () => models.state },
  });
  const heard = (now: number, received: number, paused = false) => {
    events.length = 0;
    Object.assign(models, { now, state: { status: 'downloading', received, total: 9, paused } });
    service.modelsChanged();
    return events.map(event => event.type);
  };
  expect([heard(0, 0), heard(10, 1), heard(259, 2), heard(260, 3)]).toEqual([
    ['state'],
    ['models'],
    [],
    ['models'],
  ]);
  expect([heard(270, 3, true), heard(280, 3)]).toEqual([['state'], ['state']]);
  await service.dispose();
  expect(heard(9000, 4, true)).toEqual([]);
});

test('calls are recorded by themselves only for a user who wants that and is signed in', async () => {
  const user = { isSignedIn: true };
  const models = { ...noModels, state: (): ModelsState => ({ status: 'missing', total: 9 }) };
  const { service, parts } = await serviceOf({ models, isSignedIn: () => user.isSignedIn });
  const detecting = () => parts().detecting();
  expect(detecting()).toBe(false);
  service.completeSetup();
  expect(detecting()).toBe(true);
  service.setEngine('server');
  expect(detecting()).toBe(false);
  service.setEngine('local');
  user.isSignedIn = false;
  expect(detecting()).toBe(false);
});

test('nothing is recorded for an engine that this computer can never have', async () => {
  const { service } = await serviceOf();
  const record = () => service.startRecording('native', 'auto', 'window');
  await expect(record()).rejects.toThrow('local-unavailable');
  service.setEngine('server');
  await expect(record()).rejects.toThrow('capture-unavailable');
});

test('who has not chosen an engine begins with the one that can be had', async () => {
  const offer = { modelId: 'm', pricePerMinute: null, diarization: false };
  const router: { offer: typeof offer | null } = { offer: null };
  const { service, events } = await serviceOf({ serverOffer: () => router.offer });
  expect(await service.state()).toMatchObject({ engine: 'local' });
  router.offer = offer;
  service.catalogChanged();
  expect(events.at(-1)).toMatchObject({ snapshot: { engine: 'server', server: offer } });
  service.setEngine('local');
  service.completeSetup();
  expect(await service.state()).toMatchObject({ engine: 'local' });
});

test("a file that can't be taken over leaves no call behind", async () => {
  const { service, dir } = await serviceOf();
  const wav = join(dir, 'missing.wav');
  const recording = { wav, title: 'x', appName: 'x', durationSec: 2, fileName: 'x' };
  await expect(service.addImported(recording)).rejects.toThrow('ENOENT');
  expect(service.records()).toEqual([]);
  expect(readdirSync(join(dir, 'calls'))).toEqual([]);
});

test('a phrase is corrected in its place', async () => {
  const { service, add } = await serviceOf();
  const segments = transcript('me: We meat', 's1: Yes');
  const id = add({ status: 'ready', segments });
  expect(service.updateSegment(id, 'seg-1', 'We meet')).toMatchObject({ text: 'We meet' });
  expect(service.call(id).segments.map(({ text }) => text)).toEqual(['We meet', 'Yes']);
});

async function serviceOf(changes: Partial<TranscriptionServiceOptions> = {}) {
  const dir = temporaryFolder();
  const events: TranscriptionEvent[] = [];
  const unserved: string[] = [];
  const queue = { ...noQueue };
  let options: RecordingOptions | undefined;
  const parts = () => options ?? expect.unreachable('the service has no recording');
  const service = await TranscriptionService.open({
    dir,
    capture: noCapture,
    models: noModels,
    worker: noWorker,
    threads: 1,
    hardware: () => Promise.reject(new Error('unknown')),
    hasLiveDrafts: false,
    serverOffer: () => null,
    isSignedIn: () => true,
    recording(given) {
      options = given;
      return noRecording;
    },
    queue: () => queue,
    summaries: () => noSummaries,
    serve: (_, name) => name,
    unserve: folder => unserved.push(folder),
    emit: event => events.push(event),
    log() {},
    ...changes,
  });
  const { store } = parts();
  return {
    service,
    dir,
    events,
    unserved,
    queue,
    parts,
    folderOf: (id: string) => store.callDir(id),
    add(fields: Partial<CallRecord>) {
      const call = callRecord(fields);
      store.createDir(call.id);
      store.put(call);
      return call.id;
    },
  };
}
