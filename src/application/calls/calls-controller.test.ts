import { expect, test } from 'vitest';
import { callRecord } from '../../../test/support/records/calls.ts';
import { type Answers, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { summaryOf } from '../../domain/calls/call-summary.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { CallsController } from './calls-controller.ts';
import type { MediaDecoder } from './media/media-decoder.ts';

/** Each file lasts as long as its text says, and is decoded second by second. */
const SECONDS: MediaDecoder = {
  async decode(file) {
    const durationSec = Number(await file.text());
    if (Number.isNaN(durationSec)) throw new VerdalError('import-decode');
    async function* chunks() {
      for (let at = 0; at < durationSec; at += 1) yield new Uint8Array(32_000);
    }
    return { durationSec, chunks: chunks() };
  },
};

async function startLibrary(answers: Answers = {}) {
  const window = await startScriptedWindow({
    'transcription.importStart': ({ name }: { name: string }) => name,
    'transcription.importAppend': undefined,
    'transcription.importFinish': (id: string) => summaryOf(callRecord({ id })),
    'transcription.importCancel': undefined,
    'transcription.call': callRecord({ id: 'call' }),
    ...answers,
  });
  const { store, ports, toasts, drafts, capabilities, chats, transcription } = window.app;
  const calls = new CallsController({
    store,
    ports,
    toasts,
    drafts,
    capabilities,
    newChat: () => chats.newChat(),
    mediaDecoder: SECONDS,
    openCall: id => transcription.openCall(id),
  });
  return { ...window, calls, state: () => store.get() };
}

const recording = (name: string, text = '2') => new File([text], name);

test('files that can not become calls keep no other from it', async () => {
  const { calls, state, toasts, argumentsOf } = await startLibrary();
  const made = await calls.importFiles([
    recording('a.mp3'),
    recording('notes.txt'),
    recording('day.wav', `${4 * 3600 + 1}`),
    recording('broken.ogg', 'noise'),
    recording('b.wav'),
  ]);
  expect(made.map(({ id }) => id)).toEqual(['a.mp3', 'b.wav']);
  expect(argumentsOf('transcription.importStart')).toHaveLength(2);
  expect(toasts.map(({ key }) => key)).toEqual(['transcription.error.import-decode']);
  expect(state().callImport).toBeNull();
});

test('an import shows how far it is, and ends where the user stops it', async () => {
  const { calls, state, toasts, hold, argumentsOf, answers } = await startLibrary();
  const first = hold('transcription.importAppend');
  const importing = calls.importFiles([recording('a.mp3', '4'), recording('b.mp3')]);
  await expect.poll(() => argumentsOf('transcription.importAppend')).toHaveLength(1);
  expect(await calls.importFiles([recording('c.mp3')])).toEqual([]);
  expect(toasts.at(-1)?.key).toBe('transcription.error.import-busy');

  const second = hold('transcription.importAppend');
  first();
  await expect
    .poll(() => state().callImport)
    .toEqual({ name: 'a.mp3', phase: 'sending', progress: 0.25, index: 1, count: 2 });
  calls.cancelImport();
  second();

  expect(await importing).toEqual([]);
  expect(argumentsOf('transcription.importCancel')).toEqual([['a.mp3']]);
  expect(argumentsOf('transcription.importStart')).toHaveLength(1);
  expect([state().callImport, toasts.length]).toEqual([null, 1]);

  answers['transcription.importAppend'] = undefined;
  expect(await calls.importFiles([recording('again.mp3')])).toHaveLength(1);
});

test('an import that the main process refuses is given up there', async () => {
  const { calls, toasts, argumentsOf } = await startLibrary({
    'transcription.importAppend': new Error('import-too-long'),
  });
  expect(await calls.importFiles([recording('a.mp3')])).toEqual([]);
  expect(argumentsOf('transcription.importCancel')).toEqual([['a.mp3']]);
  expect(toasts.at(-1)?.key).toBe('transcription.error.import-too-long');
});

test('only the newest search counts, and one without words takes all away', async () => {
  const { calls, state, hold } = await startLibrary();
  const older = hold('transcription.search');
  const searching = calls.search('bud');
  const newer = hold('transcription.search');
  const again = calls.search('budget');
  newer([{ callId: 'call' }]);
  await again;
  older([]);
  await searching;
  expect(state().callSearch).toMatchObject({ query: 'budget', results: [{ callId: 'call' }] });

  const late = hold('transcription.search');
  const last = calls.search('budgets');
  await calls.search(' ');
  late([]);
  await last;
  expect(state().callSearch).toBeNull();
});

test('a whole phrase can be searched for, however long it is', async () => {
  const { calls, state, argumentsOf } = await startLibrary({ 'transcription.search': [] });
  const phrase = 'budget '.repeat(100);
  await calls.search(phrase);
  expect(state().callSearch).toMatchObject({ query: phrase, status: 'done' });
  expect(argumentsOf('transcription.search')).toEqual([
    [phrase.slice(0, 200), { archived: false }],
  ]);
});

test('the phrase that was found stays asked for until it is shown', async () => {
  const { calls, state } = await startLibrary();
  calls.openHit('call', 'seg-1');
  const first = state().transcriptionFocus;
  calls.openHit('call', 'seg-1');
  calls.focusDone(first?.seq ?? 0);
  expect(state().ui.transcriptionCallId).toBe('call');
  expect(state().transcriptionFocus).toMatchObject({ callId: 'call', segmentId: 'seg-1' });
  calls.focusDone(state().transcriptionFocus?.seq ?? 0);
  expect(state().transcriptionFocus).toBeNull();
});

test.each([
  ['the user closed the dialog', null, false, undefined],
  ['it was saved', '/home/ada/Budget.md', true, 'transcription.export.saved'],
  ['the call has no text', new Error('export-empty'), false, 'transcription.error.export-empty'],
])('an export tells how it went: %s', async (_, answer, saved, told) => {
  const { calls, toasts } = await startLibrary({ 'transcription.exportCall': answer });
  expect(await calls.exportCall('call', 'md')).toBe(saved);
  expect(toasts.at(-1)?.key).toBe(told);
});

test('a question about calls begins a task, and leaves the words of one that is begun', async () => {
  const { app, calls } = await startLibrary();
  calls.askAboutCalls('From my calls: ');
  expect(app.drafts.get('').text).toBe('From my calls: ');
  app.drafts.set('', { text: 'mine' });
  calls.askAboutCalls('From my calls: ');
  expect(app.drafts.get('').text).toBe('mine');
});
