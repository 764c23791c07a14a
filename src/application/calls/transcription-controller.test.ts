import { expect, test } from 'vitest';
import { callRecord, readyDigest, transcript } from '../../../test/support/records/calls.ts';
import { type Answers, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { CallRecord } from '../../domain/calls/call-record.ts';
import { summaryOf } from '../../domain/calls/call-summary.ts';
import type { RecordingState } from '../../domain/calls/recording.ts';
import type {
  TranscriptionEvent,
  TranscriptionSnapshot,
} from '../../domain/calls/transcription-state.ts';

const READY = callRecord({
  id: 'ready',
  title: 'Budget',
  status: 'ready',
  segments: transcript('me: so what does it cost', 's1: far too much'),
  speakers: [
    { id: 'me', name: null },
    { id: 's1', name: 'Ada' },
  ],
  digest: readyDigest('It costs too much.'),
});
const OTHER = callRecord({ id: 'other', status: 'transcribing' });
const RECORDING: RecordingState = {
  callId: 'running',
  appId: null,
  appName: null,
  startedAt: Date.now() - 60_000,
  auto: false,
  source: 'native',
  capture: 'system',
  live: 'text',
};

function snapshot(fields: Partial<TranscriptionSnapshot> = {}): TranscriptionSnapshot {
  return {
    setupDone: true,
    engine: 'server',
    retentionDays: 30,
    server: null,
    models: { status: 'missing', total: 1 },
    hardware: null,
    permissions: { microphone: 'granted', systemAudio: 'granted' },
    recording: null,
    calls: [READY, OTHER].map(summaryOf),
    ...fields,
  };
}

async function startCalls(answers: Answers = {}) {
  const calls: Record<string, CallRecord> = { ready: READY, other: OTHER };
  const window = await startScriptedWindow({
    'transcription.state': snapshot(),
    'transcription.call': (id: string) => calls[id] ?? new Error('unknown-call'),
    ...answers,
  });
  const { app, events } = window;
  await app.transcription.load();
  return {
    ...window,
    calls: app.transcription,
    /** What the main process keeps. */
    stored: calls,
    state: () => app.store.get(),
    tell: (event: TranscriptionEvent) => events.emit({ port: 'transcription', event }),
    row: (id: string) => app.store.get().transcription?.calls.find(call => call.id === id),
  };
}

test('what an event tells while the calls are read is newer than the answer', async () => {
  const { app, calls, state, hold, tell } = await startCalls({
    'transcription.state': new Error('no connection'),
  });
  expect(state().transcriptionLoadError).toBe('retry');

  const answer = hold('transcription.state');
  const loading = calls.load();
  tell({ type: 'state', snapshot: snapshot({ setupDone: false }) });
  answer(snapshot());
  await loading;

  expect(app.store.get().transcription?.setupDone).toBe(false);
  expect(state().transcriptionLoadError).toBeNull();
});

test('the live draft belongs to one recording, and goes when its call is through', async () => {
  const { state, tell } = await startCalls();
  const hear = (callId: string, count: number) => {
    for (let at = 0; at < count; at += 1) {
      const segment = { id: `${at}`, channel: 'me', start: at, end: at + 1, text: 'hm' } as const;
      tell({ type: 'live', callId, segment });
    }
  };
  hear('other', 201);
  expect(state().transcriptionLive?.segments).toHaveLength(200);
  expect(state().transcriptionLive?.segments[0]?.id).toBe('1');

  hear('running', 1);
  expect(state().transcriptionLive).toMatchObject({ callId: 'running', segments: [{ id: '0' }] });
  tell({ type: 'call', call: summaryOf({ ...OTHER, status: 'failed' }) });
  expect(state().transcriptionLive).not.toBeNull();
  tell({ type: 'call', call: summaryOf(callRecord({ id: 'running', status: 'ready' })) });
  expect(state().transcriptionLive).toBeNull();
});

test('a recording runs by the clock that saw it begin', async () => {
  const { calls, tell } = await startCalls({
    'transcription.state': snapshot({ recording: RECORDING }),
  });
  const now = Date.now();
  expect(calls.elapsed(RECORDING, RECORDING.startedAt + 5000)).toBe(5);

  tell({ type: 'recording', recording: null });
  // The computer that records is an hour behind.
  const late = { ...RECORDING, startedAt: now - 3_600_000 };
  tell({ type: 'recording', recording: late });
  expect(calls.elapsed(late)).toBeLessThan(60);
});

test('opening the section asks for permissions and installs the models, once', async () => {
  const asked: string[] = [];
  const wanted = snapshot({
    engine: 'local',
    permissions: { microphone: 'prompt', systemAudio: 'prompt' },
  });
  const { calls, argumentsOf, tell } = await startCalls({
    'transcription.state': wanted,
    'transcription.installModels': undefined,
    'transcription.requestPermission': (kind: string) => {
      asked.push(kind);
      return { microphone: 'granted', systemAudio: kind === 'microphone' ? 'prompt' : 'denied' };
    },
  });
  expect(argumentsOf('transcription.installModels')).toEqual([]);

  calls.show();
  await expect.poll(() => asked).toEqual(['microphone', 'systemAudio']);
  tell({ type: 'state', snapshot: wanted });
  calls.show();
  expect(argumentsOf('transcription.installModels')).toHaveLength(1);
  expect(asked).toHaveLength(2);
});

test('of two calls that are opened the later one shows, whichever is read first', async () => {
  const { calls, state, hold, answers } = await startCalls();
  const read = answers['transcription.call'];
  const answer = hold('transcription.call');
  calls.openCall('ready');
  answers['transcription.call'] = read;
  calls.openCall('other');
  await expect.poll(() => state().transcriptionCall?.id).toBe('other');
  answer(READY);
  await new Promise(setImmediate);
  expect(state().transcriptionCall?.id).toBe('other');

  calls.openCall('gone');
  await expect.poll(() => state().transcriptionCallError).toEqual({ id: 'gone', kind: 'missing' });
});

test('an open call is read again once it is transcribed, and no longer counts as archived', async () => {
  const { calls, state, stored, tell } = await startCalls();
  calls.openCall('other');
  await expect.poll(() => state().transcriptionCall?.id).toBe('other');

  stored.other = { ...READY, id: 'other', archived: true };
  tell({ type: 'call', call: summaryOf({ ...READY, id: 'other' }) });
  await expect.poll(() => state().transcriptionCall?.segments).toHaveLength(2);

  tell({ type: 'call', call: summaryOf({ ...READY, id: 'other' }) });
  expect(state().transcriptionCall?.archived).toBeUndefined();
});

test('a new title shows at once, and the old one again when it could not be saved', async () => {
  const { calls, state, hold, row, toasts } = await startCalls();
  calls.openCall('ready');
  await expect.poll(() => state().transcriptionCall?.id).toBe('ready');
  const titles = () => [row('ready')?.title, state().transcriptionCall?.title];

  const failed: unknown[] = [];
  let answer = hold('transcription.rename');
  let renaming = calls.renameCall('ready', '  Costs ', error => failed.push(error));
  expect(titles()).toEqual(['Costs', 'Costs']);
  answer(new Error('call-save-failed'));
  expect(await renaming).toBe(false);
  expect(titles()).toEqual(['Budget', 'Budget']);
  expect(failed).toHaveLength(1);

  // By then the user has gone elsewhere: nobody would see it in its place.
  answer = hold('transcription.rename');
  renaming = calls.renameCall('ready', 'Costs', error => failed.push(error));
  calls.closeCall();
  answer(new Error('call-save-failed'));
  await renaming;
  expect(failed).toHaveLength(1);
  expect(toasts.at(-1)?.key).toBe('transcription.error.call-save-failed');
});

test('a failed change of a speaker leaves alone what the user has typed since', async () => {
  const { calls, state, hold } = await startCalls();
  calls.openCall('ready');
  await expect.poll(() => state().transcriptionCall?.id).toBe('ready');
  const name = () => state().transcriptionCall?.speakers[1]?.name;

  const first = hold('transcription.renameSpeaker');
  const failing = calls.renameSpeaker('ready', 's1', 'Grace');
  const second = hold('transcription.renameSpeaker');
  const saving = calls.renameSpeaker('ready', 's1', 'Grace H');
  first(new Error('call-save-failed'));
  await failing;
  expect(name()).toBe('Grace H');
  second();
  expect(await saving).toBe(true);
});

test('a summary that could not be begun leaves the one before it', async () => {
  const { calls, state, hold, argumentsOf } = await startCalls();
  calls.openCall('ready');
  await expect.poll(() => state().transcriptionCall?.id).toBe('ready');

  const answer = hold('transcription.summarize');
  const begun = calls.summarize('ready', { modelId: 'better', reasoningEffort: 'high' });
  void calls.summarize('ready');
  expect(state().transcriptionCall?.digest).toMatchObject({
    status: 'generating',
    modelId: 'better',
    previous: READY.digest,
  });
  answer(new Error('server-offline'));
  await begun;
  expect(state().transcriptionCall?.digest).toEqual(READY.digest);
  expect(argumentsOf('transcription.summarize')).toHaveLength(1);
});

test('the sound of a call is looked for once, and marked as gone when it is', async () => {
  const { calls, state, answers, argumentsOf, toasts } = await startCalls({
    'transcription.audioUrl': 'http://sound',
  });
  calls.openCall('ready');
  await expect.poll(() => state().transcriptionCall?.id).toBe('ready');
  const urls = await Promise.all([calls.audioUrl('ready'), calls.audioUrl('ready')]);
  expect(urls).toEqual(['http://sound', 'http://sound']);
  expect(argumentsOf('transcription.audioUrl')).toHaveLength(1);

  calls.closeCall();
  answers['transcription.audioUrl'] = new Error('audio-expired');
  expect(await calls.audioUrl('ready')).toBeNull();
  expect(state().transcriptionCall?.audio).toBe('expired');
  expect(toasts).toEqual([]);
});

test('a call that is archived or deleted closes; a failed change is taken back', async () => {
  const { calls, state, answers, row } = await startCalls({
    'transcription.archive': new Error('call-save-failed'),
    'transcription.remove': undefined,
  });
  calls.openCall('ready');
  expect(await calls.archiveCall('ready', true)).toBe(false);
  expect(row('ready')?.archived).toBeUndefined();
  expect(state().ui.transcriptionCallId).toBe('ready');

  answers['transcription.archive'] = undefined;
  expect(await calls.archiveCall('ready', true)).toBe(true);
  expect([row('ready')?.archived, state().ui.transcriptionCallId]).toEqual([true, null]);

  calls.openCall('ready');
  expect(await calls.removeCall('ready')).toBe(true);
  expect([row('ready'), state().ui.transcriptionCallId]).toEqual([undefined, null]);
});

test('a setting that could not be saved shows as it was', async () => {
  const { calls, state, hold } = await startCalls();
  const answer = hold('transcription.setRetention');
  const changing = calls.setRetention(null);
  expect(state().transcription?.retentionDays).toBeNull();
  answer(new Error('failed'));
  await changing;
  expect(state().transcription?.retentionDays).toBe(30);
});

test('a notification opens its call, and the recording that still runs in the list', async () => {
  const { app, state, tell } = await startCalls({
    'transcription.state': snapshot({ recording: RECORDING }),
  });
  app.openSettings();
  tell({ type: 'open', id: 'ready' });
  expect(state().ui).toMatchObject({
    view: 'transcription',
    transcriptionCallId: 'ready',
    settingsOpen: false,
  });
  tell({ type: 'open', id: RECORDING.callId });
  expect(state().ui).toMatchObject({ transcriptionCallId: null, transcriptionFocusRecording: 1 });
});
