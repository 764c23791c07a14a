import { afterEach, expect, test, vi } from 'vitest';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { RecordingState } from '../../domain/calls/recording.ts';
import type { AudioCapture } from './browser/audio-capture.ts';
import { BrowserRecording, ORPHAN_RECORDING_MS } from './browser-recording.ts';
import { CallFailures } from './call-failures.ts';

const RECORDING: RecordingState = {
  callId: 'call',
  appId: null,
  appName: null,
  startedAt: 0,
  auto: false,
  source: 'browser',
  capture: 'tab',
  live: 'levels',
};

afterEach(() => {
  vi.useRealTimers();
});

/** A tab whose sound the test makes. It says its last word when it is stopped. */
function fakeTab() {
  const shared = Promise.withResolvers<{ readonly tab: boolean }>();
  let hear: Parameters<AudioCapture['start']>[0] = () => {};
  let isStopped = false;
  const capture: AudioCapture = {
    start(onChunk) {
      hear = onChunk;
      return shared.promise;
    },
    levels: () => ({ me: 0.5, them: 0 }),
    async stop() {
      if (!isStopped) hear('me', Uint8Array.of(9, 9));
      isStopped = true;
      shared.reject(new Error('capture-failed'));
    },
    watchMicrophone: () => () => {},
    requestMicrophone: async () => 'granted',
  };
  return {
    capture,
    share: () => shared.resolve({ tab: true }),
    hear: (byte: number) => hear('me', Uint8Array.of(byte, byte)),
    isStopped: () => isStopped,
  };
}

async function openRecording() {
  const tab = fakeTab();
  const window = await startScriptedWindow({
    'transcription.startRecording': RECORDING,
    'transcription.appendAudio': undefined,
    'transcription.stopRecording': undefined,
  });
  const { store, ports, toasts } = window.app;
  const recording = new BrowserRecording({
    store,
    ports,
    toasts,
    failures: new CallFailures(toasts),
    capture: tab.capture,
    onStarted: () => {},
  });
  /** The host's part of it, in order: each sound by its first byte. */
  const told = () =>
    window.calls.flatMap(([method, args]) => {
      if (method === 'transcription.appendAudio') return [[...(args[2] as Uint8Array)][0]];
      const [family, name] = method.split('.');
      return family === 'transcription' && name?.endsWith('Recording') ? [[name, ...args]] : [];
    });
  return { ...window, tab, recording, told };
}

test('a call is whole at its host, from before the host was ready to the last word', async () => {
  const { tab, recording, told, hold } = await openRecording();
  const answer = hold('transcription.startRecording');
  const starting = recording.start('auto');
  tab.share();
  tab.hear(1);
  answer(RECORDING);
  expect(await starting).toBe(true);
  await recording.stop(false);
  expect(told()).toEqual([['startRecording', 'browser', 'call'], 1, 9, ['stopRecording', false]]);
});

test('who changes their mind before a tab is shared records nothing, and is told nothing', async () => {
  const { recording, told, toasts } = await openRecording();
  const starting = recording.start('call');
  await recording.stop(true);
  expect(await starting).toBe(false);
  expect([told(), toasts]).toEqual([[], []]);
});

test('who changes their mind while the host begins leaves nothing there', async () => {
  const { tab, recording, told, hold } = await openRecording();
  const answer = hold('transcription.startRecording');
  const starting = recording.start('call');
  tab.share();
  await vi.waitFor(() => expect(told()).toHaveLength(1));
  const stopping = recording.stop(true);
  answer(RECORDING);
  await Promise.all([starting, stopping]);
  expect(told().at(-1)).toEqual(['stopRecording', true]);
});

test('a recording that its host has ended is over here too', async () => {
  const { tab, recording, told, toasts } = await openRecording();
  const starting = recording.start('call');
  tab.share();
  await starting;
  // What the host told before it had begun says nothing of its end.
  recording.observeSnapshot(null);
  expect(tab.isStopped()).toBe(false);
  recording.observeRecording(null);
  expect(tab.isStopped()).toBe(true);
  expect(toasts.map(({ key }) => key)).toEqual(['transcription.recording.endedByHost']);
  expect(told()).not.toContainEqual(['stopRecording', false]);
});

test('where sound can not be sent, what the host has is kept', async () => {
  const { tab, recording, told, toasts, answers } = await openRecording();
  answers['transcription.appendAudio'] = new Error('disk-full');
  const starting = recording.start('call');
  tab.share();
  await starting;
  tab.hear(1);
  await vi.waitFor(() => expect(told().at(-1)).toEqual(['stopRecording', false]));
  expect(tab.isStopped()).toBe(true);
  expect(toasts.map(({ key }) => key)).toEqual(['transcription.error.disk-full']);
});

test.each([
  ['is stopped', false, [['stopRecording', false]]],
  ['goes on while somebody feeds it', true, []],
])('a recording of another tab %s', async (_, isFed, expected) => {
  const { app, recording, told } = await openRecording();
  app.store.patch({ transcription: { recording: RECORDING } as never });
  vi.useFakeTimers();
  recording.observeInitialRecording(RECORDING);
  if (isFed) recording.observeLevels(0.1, 0);
  await vi.advanceTimersByTimeAsync(ORPHAN_RECORDING_MS);
  expect(told()).toEqual(expected);
});
