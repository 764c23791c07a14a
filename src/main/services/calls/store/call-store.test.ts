import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { killInTheMidst } from '../../../../../test/support/killed-process.ts';
import { callRecord, readyDigest, transcript } from '../../../../../test/support/records/calls.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { TranscriptionEvent } from '../../../../domain/calls/transcription-state.ts';
import { FRAME_BYTES, SAMPLE_RATE, wavHeader } from '../audio/call-wav.ts';
import { CallStore } from './call-store.ts';

test.each<[string, Partial<CallRecord>, number | null, Partial<CallRecord> | null]>([
  [
    'a recording with enough sound is queued',
    { status: 'recording' },
    2.4,
    { status: 'queued', durationSec: 2 },
  ],
  ['one of half a second is deleted', { status: 'recording' }, 0.5, null],
  ['one without any sound is deleted', { status: 'recording' }, null, null],
  [
    'a transcription begins anew',
    { status: 'transcribing', stage: 'recognize', progress: 0.4 },
    3,
    { status: 'queued', stage: null, progress: null },
  ],
  [
    'a summary under way gives way to the one before',
    {
      status: 'failed',
      digest: { status: 'generating', modelId: 'm', previous: readyDigest('Before.') },
    },
    3,
    { status: 'failed', digest: readyDigest('Before.') },
  ],
  [
    "a ready call's summary is left to its service",
    { status: 'ready', digest: { status: 'generating', modelId: 'm', previous: null } },
    3,
    { digest: { status: 'generating', modelId: 'm', previous: null } },
  ],
])('after a crash, %s', async (_, stored, seconds, expected) => {
  const { dir, open } = calls();
  const call = callRecord(stored);
  const folder = storeCall(dir, call);
  // As the recorder leaves it: sizes of 0 and half a frame at the end.
  if (seconds !== null) {
    const sound = new Uint8Array(Math.round(seconds * SAMPLE_RATE) * FRAME_BYTES + 3);
    writeFileSync(join(folder, 'audio.wav'), Buffer.concat([wavHeader(0), sound]));
  }
  writeFileSync(join(folder, 'audio.ogg.4711.tmp'), 'half');
  mkdirSync(join(folder, '.tracks-1'));

  const { store } = await open();
  if (expected) {
    expect(store.get(call.id)).toMatchObject(expected);
    expect(existsSync(join(folder, 'audio.ogg.4711.tmp'))).toBe(false);
    expect(existsSync(join(folder, '.tracks-1'))).toBe(false);
  } else {
    expect(store.has(call.id)).toBe(false);
    expect(existsSync(folder)).toBe(false);
  }
  expect((await open()).store.get(call.id)).toEqual(store.get(call.id));
});

test('what another version wrote survives a change, and what nobody can read is left alone', async () => {
  const { dir, open } = calls();
  const call = { ...callRecord(), mood: 'good' };
  storeCall(dir, call);
  const empty = join(dir, 'calls', callRecord().id);
  mkdirSync(empty);
  const damaged = storeCall(dir, callRecord(), '{"text": what Anna said}');
  const stranger = storeCall(dir, callRecord(), JSON.stringify(callRecord()));

  const { store, log } = await open();
  expect(store.all().map(({ id }) => id)).toEqual([call.id]);
  expect([damaged, stranger, empty].map(existsSync)).toEqual([true, true, false]);
  expect(log.filter(line => line.includes('unreadable call'))).toHaveLength(2);
  expect(log.join()).not.toContain('Anna');
  store.edit(call.id, { title: 'Plans' });
  expect(storedCall(dir, call.id)).toMatchObject({ mood: 'good', title: 'Plans' });
});

test('a transcript waits on disk until it is read, and no call is saved without it', async () => {
  const { dir, open } = calls();
  const segments = transcript('me: We have to talk');
  const call = callRecord({ segments });
  const damaged = callRecord({ segments });
  for (const each of [call, damaged]) storeCall(dir, each);
  const { store } = await open();
  await forgetUnused();
  writeFileSync(join(store.callDir(damaged.id), 'call.json'), '{');
  expect(store.summaries()).toMatchObject([{ snippet: 'We have to talk' }, { speakerCount: 1 }]);
  expect(store.known(call.id)).toEqual(call);
  store.edit(call.id, { title: 'Plans' });
  expect(storedCall(dir, call.id)).toMatchObject({ title: 'Plans', segments });
  expect(() => store.edit(damaged.id, { title: 'Plans' })).toThrow('call-save-failed');
  store.update(damaged.id, { archived: true });
  expect(readFileSync(join(store.callDir(damaged.id), 'call.json'), 'utf8')).toBe('{');
});

test('a removal that is killed in the midst leaves all of the call or nothing', async () => {
  const { dir, open } = calls();
  const call = callRecord();
  const folder = storeCall(dir, call);
  writeFileSync(join(folder, 'audio.wav'), 'sound');
  for (let index = 0; index < 2000; index += 1) writeFileSync(join(folder, `part-${index}`), '');
  const script = `
    import { CallStore } from ${JSON.stringify(import.meta.resolve('./call-store.ts'))};
    const dir = ${JSON.stringify(dir)};
    const store = await CallStore.open({ dir, emit() {}, log() {}, now: Date.now });
    store.remove(${JSON.stringify(call.id)}, () => {});
    setImmediate(() => process.stdout.write('started'));`;
  await killInTheMidst(script, () => {});
  const { store } = await open();
  expect(existsSync(folder)).toBe(store.has(call.id));
  if (store.has(call.id)) expect(existsSync(join(folder, 'audio.wav'))).toBe(true);
});

test('nothing is written to a call while it is removed', async () => {
  const { open } = calls();
  const { store, events } = await open();
  const call = callRecord();
  store.createDir(call.id);
  store.put(call);
  events.length = 0;
  await store.remove(call.id, () => {
    store.update(call.id, { status: 'ready' });
    expect(() => store.edit(call.id, { title: 'Late' })).toThrow('call-busy');
  });
  expect(events).toEqual([]);
  expect(existsSync(store.callDir(call.id))).toBe(false);
  expect(() => store.known(call.id)).toThrow('unknown-call');
});

test("an edit that can't be saved changes nothing, and work on the call goes on", async () => {
  const { open } = calls();
  const { store, log } = await open();
  const call = callRecord({ title: 'Plans' });
  const folder = store.createDir(call.id);
  store.put(call);
  // A folder in its place stops also those who may write everywhere.
  const file = join(folder, 'call.json');
  rmSync(file);
  mkdirSync(join(file, 'full'), { recursive: true });
  expect(() => store.edit(call.id, { title: 'Other' })).toThrow('call-save-failed');
  expect(store.get(call.id)).toBe(call);
  store.update(call.id, { status: 'ready' });
  expect(store.get(call.id)).toMatchObject({ status: 'ready', title: 'Plans' });
  expect(log.at(-1)).toContain(`save call ${call.id}`);
});

test('only the user can read calls', async () => {
  const { dir, open } = calls();
  const { store } = await open();
  const call = callRecord();
  const folder = store.createDir(call.id);
  store.put(call);
  store.save({ engine: 'server' });
  const modes = [folder, join(folder, 'call.json'), join(dir, 'calls'), join(dir, 'state.json')];
  expect(modes.map(path => (statSync(path).mode & 0o777).toString(8))).toEqual([
    '700',
    '600',
    '700',
    '600',
  ]);
});

test.each([
  ['nothing', undefined, 30],
  ['a choice to keep recordings for ever', '{"retentionDays":null}', null],
  ['an unknown choice', '{"retentionDays":14}', 30],
  ['damage', '{"retentionDays"', null],
])('with %s in the file of the section, recordings stay for %s days', async (_, stored, days) => {
  const { dir, open } = calls();
  mkdirSync(dir, { recursive: true });
  if (stored !== undefined) writeFileSync(join(dir, 'state.json'), stored);
  expect((await open()).store.state.retentionDays).toBe(days);
});

function calls() {
  const dir = join(temporaryFolder(), 'transcription');
  return {
    dir,
    async open() {
      const events: TranscriptionEvent[] = [];
      const log: string[] = [];
      const store = await CallStore.open({
        dir,
        emit: event => events.push(event),
        log: line => log.push(line),
        now: () => 5000,
      });
      return { store, events, log };
    },
  };
}

async function forgetUnused(): Promise<void> {
  setFlagsFromString('--expose-gc');
  await setImmediate();
  runInNewContext('gc')();
}

function storeCall(dir: string, call: CallRecord, text = JSON.stringify(call)): string {
  const folder = join(dir, 'calls', call.id);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'call.json'), text);
  return folder;
}

function storedCall(dir: string, id: string): unknown {
  return JSON.parse(readFileSync(join(dir, 'calls', id, 'call.json'), 'utf8'));
}
