import { copyFileSync, existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { callRecord } from '../../../../../test/support/records/calls.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { CallStore } from '../store/call-store.ts';
import { RecordingArchive } from './recording-archive.ts';

const DAY = 24 * 3600 * 1000;
const NOW = 100 * DAY;

test.each<[string, Partial<CallRecord>, string[], CallRecord['audio']]>([
  ['is compressed once it is transcribed', { status: 'ready' }, ['audio.ogg'], 'opus'],
  [
    'waits while its transcription can be tried again',
    { status: 'failed' },
    ['audio.wav'],
    undefined,
  ],
  ['goes when its time is up', { status: 'ready', startedAt: NOW - 8 * DAY }, [], 'expired'],
  [
    'stays a whole time after the end of the call',
    { status: 'failed', startedAt: NOW - 7 * DAY - 9000 },
    ['audio.wav'],
    undefined,
  ],
  ['of a failed call goes, too', { status: 'failed', startedAt: NOW - 8 * DAY }, [], 'expired'],
  [
    'never goes before it is transcribed',
    { status: 'queued', startedAt: 0 },
    ['audio.wav'],
    undefined,
  ],
  [
    'that could not be deleted earlier is deleted now',
    { status: 'ready', audio: 'expired' },
    [],
    'expired',
  ],
])('a recording %s', async (_, fields, files, audio) => {
  const { store, archive, add } = await archived();
  const { folder, id } = add(fields);
  // Calls of an earlier run are known from the start.
  await archive().sweep();
  expect(readdirSync(folder).sort()).toEqual([...files, 'call.json']);
  expect(store.get(id)?.audio).toBe(audio);
});

test('a recording that could not be compressed is tried again, and none is lost on the way', async () => {
  const { store, archive, add, codec } = await archived();
  const { folder, id } = add({ status: 'ready' });
  const kept = archive();
  codec.fails = true;
  await kept.compress(id);
  expect(existsSync(join(folder, 'audio.wav'))).toBe(true);
  expect(store.get(id)?.audio).toBeUndefined();
  codec.fails = false;
  await kept.sweep();
  expect(store.get(id)?.audio).toBe('opus');

  const { file, release } = await kept.files.wav(id);
  expect(existsSync(file)).toBe(true);
  await release();
  expect(readdirSync(folder).sort()).toEqual(['audio.ogg', 'call.json']);
});

test('settings that change during a sweep count in one more', async () => {
  const { store, archive, add, codec } = await archived();
  const old = add({ status: 'ready', startedAt: NOW - 40 * DAY });
  const { id } = add({ status: 'ready' });
  store.save({ retentionDays: null });
  const kept = archive();
  codec.meanwhile = () => {
    codec.meanwhile = () => {};
    store.save({ retentionDays: 90 });
    kept.sweep();
    store.save({ retentionDays: 30 });
    kept.sweep();
  };
  await kept.sweep();
  expect([old.id, id].map(call => store.get(call)?.audio)).toEqual(['expired', 'opus']);
});

async function archived() {
  const dir = temporaryFolder();
  const store = await CallStore.open({ dir, emit() {}, log() {}, now: () => NOW });
  store.save({ retentionDays: 7 });
  const codec = {
    fails: false,
    meanwhile() {},
    async encode({ file, out }: { readonly file: string; readonly out: string }) {
      codec.meanwhile();
      if (codec.fails) throw new Error('worker-crashed');
      copyFileSync(file, out);
      return 10;
    },
    async decode({ file, out }: { readonly file: string; readonly out: string }) {
      copyFileSync(file, out);
      return 1;
    },
  };
  return {
    store,
    codec,
    add(fields: Partial<CallRecord>) {
      const call = callRecord({ startedAt: NOW - DAY, ...fields });
      const folder = store.createDir(call.id);
      writeFileSync(join(folder, 'audio.wav'), 'sound');
      store.put(call);
      return { id: call.id, folder };
    },
    archive: () =>
      new RecordingArchive({
        store,
        codec,
        closing: () => false,
        now: () => NOW,
        log() {},
        unserve() {},
        inUse: () => false,
      }),
  };
}
