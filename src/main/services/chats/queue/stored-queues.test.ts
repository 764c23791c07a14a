import { expect, test } from 'vitest';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { loadStoredQueues } from './stored-queues.ts';

const FILE = { id: 'f', name: 'a.txt', kind: 'file', size: 1, path: '/a.txt', identity: '1:2' };
const { path: _, identity: __, ...SHOWN } = FILE;

const waiting = (id: string, fields = {}) => ({
  id,
  text: id,
  createdAt: 1,
  payload: [],
  ...fields,
});
const read = (id: string, fields = {}) => ({ ...waiting(id), attachments: [], ...fields });

test.each<[string, unknown, unknown, keepsCopy?: boolean]>([
  [
    'comes back as it was',
    { items: [waiting('a', { payload: [FILE] })], paused: 'error', error: 'x', sendingId: 'a' },
    {
      items: [read('a', { payload: [FILE], attachments: [SHOWN] })],
      paused: 'error',
      error: 'x',
      sendingId: 'a',
    },
  ],
  [
    'drops an unknown pause and marker',
    { items: [waiting('a')], paused: 'lunch', error: 'x'.repeat(5000), sendingId: 'b' },
    { items: [read('a')], paused: null, error: 'x'.repeat(2000) },
  ],
  [
    'loses a file without a place, and the message that had nothing else',
    {
      items: [
        waiting('a', { payload: [{ ...FILE, path: 'a.txt' }] }),
        waiting('b', { text: ' ', payload: [{ ...FILE, path: 'a.txt' }] }),
      ],
      paused: null,
    },
    { items: [read('a')], paused: null },
    true,
  ],
  [
    'loses files that are only named',
    { items: [{ ...waiting('a'), payload: undefined, attachments: [SHOWN] }], paused: null },
    { items: [read('a')], paused: null },
    true,
  ],
  [
    'has no more than 50 messages',
    { items: Array.from({ length: 60 }, (_, index) => waiting(String(index))), paused: null },
    { items: Array.from({ length: 50 }, (_, index) => read(String(index))), paused: null },
    true,
  ],
  ['that nobody can read is kept aside', { messages: [] }, undefined, true],
])('a stored queue %s', (_, stored, loaded, keepsCopy = false) => {
  const { load, rows } = profile({ 'messageQueue:chat': stored });
  expect(load().chat).toEqual(loaded);
  expect(rows()['messageQueue:chat#unreadable']).toEqual(keepsCopy ? stored : undefined);
});

test('queues of chats that are gone are deleted, those that wait on a server stay there', () => {
  const queue = { items: [waiting('a')], paused: null };
  const { load, rows, store } = profile({
    'messageQueue:chat': queue,
    'messageQueue:deleted': queue,
    'messageQueue:unknown': queue,
    'messageQueue:server': queue,
  });
  // Storing a deleted chat deletes its queue, too: it is written again.
  store.putChat(chat('deleted', { deletedAt: 1 }), null);
  store.setSetting('messageQueue:deleted', queue);
  const executionTarget = {
    kind: 'remote',
    connectionId: 'c',
    directory: '/srv',
    environmentId: 'e',
  } as const;
  const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget };
  store.putChat(chat('server', { settings }), null);
  expect(Object.keys(load())).toEqual(['chat']);
  expect(Object.keys(rows()).toSorted()).toEqual(['messageQueue:chat', 'messageQueue:server']);
});

test('the queues of earlier versions move, unless the chat has a newer one', () => {
  const older = { items: [waiting('old')], paused: 'stopped' };
  const newer = { items: [waiting('new')], paused: null };
  const { load, rows, store } = profile({
    messageQueues: { chat: older, other: older },
    'messageQueue:chat': newer,
  });
  store.putChat(chat('other'), null);
  expect(load()).toMatchObject({ chat: newer, other: older });
  expect(Object.keys(rows()).toSorted()).toEqual(['messageQueue:chat', 'messageQueue:other']);

  store.setSetting('messageQueues', ['no queues']);
  load();
  expect(rows()).toMatchObject({ 'messageQueues#unreadable': ['no queues'] });
  expect(rows()).not.toHaveProperty('messageQueues');
});

const OLDER = {
  items: [waiting('a', { payload: [FILE] }), waiting('b', { createdAt: 2 }), waiting('sent')],
  paused: 'stopped',
};

test.each([
  [
    'files, texts and times come from the older one',
    { items: [{ id: 'b' }, { ...waiting('a'), payload: [{ id: 'f' }] }, 7], paused: 'error' },
    {
      items: [read('b', { createdAt: 2 }), read('a', { payload: [FILE], attachments: [SHOWN] })],
      paused: 'error',
    },
  ],
  ['none of its messages is recognised', { items: [{ id: 'x' }], paused: null }, OLDER],
  ['it is no queue at all', 'damaged', OLDER],
])('a damaged queue is mended from an older one: %s', (_, damaged, mended) => {
  const { load, rows } = profile({
    messageQueues: { chat: OLDER },
    'messageQueue:chat': damaged,
  });
  expect(load().chat).toMatchObject(mended);
  expect(rows()).toMatchObject({
    'messageQueue:chat': mended,
    'messageQueue:chat#unreadable': damaged,
    'messageQueues#unreadable': { chat: OLDER },
  });
});

/** A profile with one chat and these settings. */
function profile(settings: Readonly<Record<string, unknown>>) {
  const { store, database } = openedStore();
  store.putChat(chat('chat'), null);
  for (const [key, value] of Object.entries(settings)) store.setSetting(key, value);
  return {
    store,
    load: () => Object.fromEntries(loadStoredQueues(store)),
    rows(): Record<string, unknown> {
      const rows = database
        .prepare("SELECT key, value FROM settings WHERE key LIKE '%Queue%'")
        .all();
      return Object.fromEntries(rows.map(({ key, value }) => [key, JSON.parse(String(value))]));
    },
  };
}
