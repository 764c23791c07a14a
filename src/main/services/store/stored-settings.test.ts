import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { setLogConsole } from '../log/log.ts';
import { migrateProfileRows, type ProfileRowReaders } from './profile-rows.ts';

beforeEach(() => setLogConsole(false));

test('a value that cannot be read gives the default, and its text outlives every replacement', () => {
  const { store, write, rows } = openProfile({ settings: '[1]' });
  setLogConsole(true);
  const logged = vi.spyOn(console, 'log').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  expect(store.getSetting('settings', 'default')).toBe('default');
  expect(store.getSetting('settings', 'default')).toBe('default');
  expect(logged).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining('setting "settings" cannot be read; using the default'),
  );

  store.setSetting('settings', { theme: 'dark' });
  for (const damaged of ['{"theme":', '{"theme":', '[1]']) {
    write('settings', damaged);
    store.setSetting('settings', { theme: 'light' });
  }
  expect(rows()).toEqual({
    settings: '{"theme":"light"}',
    'settings#unreadable': '[1]',
    'settings#2#unreadable': '{"theme":',
  });
});

test('a recovery copy keeps even bytes that are no text', () => {
  const { store, database } = openProfile({});
  database.exec(`INSERT INTO settings VALUES ('chat', CAST(x'22ff' AS TEXT))`);
  store.setSetting('chat', 'new');
  const copy = database.prepare('SELECT hex(value) AS bytes FROM settings WHERE key = ?');
  expect(copy.get('chat#unreadable')).toEqual({ bytes: '22FF' });
});

test('null is a value; a deleted or unknown row is none', () => {
  const { store } = openProfile({ nothing: 'null', gone: '1' });
  store.deleteSetting('gone');
  store.deleteSetting('unknown');
  expect(['nothing', 'gone', 'unknown'].map(key => store.getSetting(key, 'default'))).toEqual([
    null,
    'default',
    'default',
  ]);
});

test('keys are found by their exact beginning', () => {
  const { store } = openProfile({
    'a_%:1': '1',
    'a_%:2': '1',
    'A_%:3': '1',
    'abc:4': '1',
    'xa_%:': '1',
  });
  expect(store.settingKeys('a_%:').toSorted()).toEqual(['a_%:1', 'a_%:2']);
});

/** Rows are lists of words; one that has other items too is read in part. */
const words: ProfileRowReaders<string[]> = {
  readRow(raw, _, markUnreadable) {
    if (!Array.isArray(raw)) return null;
    const read = raw.filter(item => typeof item === 'string');
    if (read.length < raw.length) markUnreadable();
    return read;
  },
  readLegacy(value, preserve) {
    if (typeof value === 'object' && value !== null) return Object.entries(value);
    preserve();
    return [];
  },
};

const repairing: ProfileRowReaders<string[]> = {
  ...words,
  repairPartialRow: (_, current, legacy) => [...(current ?? []), ...legacy],
};

test.each<{
  name: string;
  readers?: ProfileRowReaders<string[]>;
  before: Record<string, string>;
  found: Record<string, string[]>;
  after: Record<string, string>;
}>([
  {
    name: 'items of the older row move, but never over a readable one',
    before: { all: '{"a":["old"],"b":["old"]}', 'all:a': '["new"]' },
    found: { a: ['new'], b: ['old'] },
    after: { 'all:a': '["new"]', 'all:b': '["old"]' },
  },
  {
    name: 'an older row that cannot be read is kept as a copy',
    before: { all: '{"a":', 'all:a': '["new"]' },
    found: { a: ['new'] },
    after: { 'all#unreadable': '{"a":', 'all:a': '["new"]' },
  },
  {
    name: 'an older row of another shape is kept as a copy',
    before: { all: '7' },
    found: {},
    after: { 'all#unreadable': '7' },
  },
  {
    name: 'a damaged row gives way to the older one and is kept as a copy',
    before: { all: '{"a":["old"]}', 'all:a': '["ne' },
    found: { a: ['old'] },
    after: { 'all:a': '["old"]', 'all:a#unreadable': '["ne' },
  },
  {
    name: 'a row read in part is repaired, and both sources are kept as copies',
    readers: repairing,
    before: { all: '{"a":["old"]}', 'all:a': '["new",1]' },
    found: { a: ['new', 'old'] },
    after: {
      'all#unreadable': '{"a":["old"]}',
      'all:a': '["new","old"]',
      'all:a#unreadable': '["new",1]',
    },
  },
  {
    name: 'without an older row, damaged rows stay where they are',
    before: { 'all:a': '["new",1]', 'all:b': '7' },
    found: { a: ['new'] },
    after: { 'all:a': '["new",1]', 'all:a#unreadable': '["new",1]', 'all:b': '7' },
  },
  {
    name: 'a placeholder stands for a damaged row without being written',
    readers: { ...words, keepUnreadable: raw => [`unreadable ${raw}`] },
    before: { 'all:b': '7' },
    found: { b: ['unreadable 7'] },
    after: { 'all:b': '7' },
  },
])('$name', ({ readers = words, before, found, after }) => {
  const { store, rows } = openProfile(before);
  // A second start finds the same and leaves everything alone.
  for (let start = 0; start < 2; start += 1) {
    expect(Object.fromEntries(migrateProfileRows(store, 'all', 'all:', readers))).toEqual(found);
    expect(rows()).toEqual(after);
  }
});

/** A store whose rows hold the given texts, and a second connection that sees what lies on disk. */
function openProfile(texts: Readonly<Record<string, string>>) {
  const { store, database } = openedStore();
  database.exec('DELETE FROM settings');
  const insert = database.prepare('INSERT OR REPLACE INTO settings VALUES (?, ?)');
  const write = (key: string, text: string) => insert.run(key, text);
  for (const [key, text] of Object.entries(texts)) write(key, text);
  const select = database.prepare('SELECT key, value FROM settings');
  const rows = () => Object.fromEntries(select.all().map(row => [row.key, row.value]));
  return { store, database, write, rows };
}
