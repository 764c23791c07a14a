import { spawnSync } from 'node:child_process';
import { chmodSync, cpSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { killInTheMidst } from '../../../../test/support/killed-process.ts';
import { PROFILE_SCHEMA } from '../../../../test/support/records/profile-schema.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { setLogConsole } from '../log/log.ts';
import { peekSetting, Store } from './store.ts';

setLogConsole(false);

const STORE_MODULE = JSON.stringify(import.meta.resolve('./store.ts'));

test('a new profile gets every table and index, readable only by its owner', () => {
  const folder = join(temporaryFolder(), 'profiles', 'new');
  const store = new Store(folder);
  expect(schemaOf(folder)).toEqual(PROFILE_SCHEMA);
  expect(modesOf(folder)).toEqual([0o600, 0o600, 0o600]);
  store.close();
});

test('a database of an older build gets what it lacks and keeps its rows', () => {
  const folder = temporaryFolder();
  const older = new Store(folder);
  older.setSetting('kept', [1, null]);
  older.close();
  const whole = schemaOf(folder);
  execute(folder, 'DROP TABLE decisions');
  chmodSync(join(folder, 'verdal.sqlite'), 0o644);

  const store = new Store(folder);
  expect(schemaOf(folder)).toEqual(whole);
  expect(store.getSetting('kept', null)).toEqual([1, null]);
  expect(modesOf(folder)).toEqual([0o600, 0o600, 0o600]);
  store.close();
});

test('a damaged database stops the opening and stays as it is', () => {
  const folder = temporaryFolder();
  const file = join(folder, 'verdal.sqlite');
  writeFileSync(file, 'what a failing disk left');
  expect(() => new Store(folder)).toThrow('file is not a database');
  expect(readFileSync(file, 'utf8')).toBe('what a failing disk left');
});

test('no new database takes the place of one that has gone and left its changes', () => {
  const lost = join(temporaryFolder(), 'lost');
  const folder = temporaryFolder();
  const store = new Store(folder);
  store.setSetting('precious', true);
  cpSync(folder, lost, { recursive: true });
  store.close();
  const file = join(lost, 'verdal.sqlite');
  const database = readFileSync(file);
  writeFileSync(file, '');

  expect(peekSetting(lost, 'precious', 'none')).toBe('none');
  expect(() => new Store(lost)).toThrow('verdal.sqlite-wal');
  writeFileSync(file, database);
  const found = new Store(lost);
  expect(found.getSetting('precious', false)).toBe(true);
  found.close();
});

test('a group of writes lands whole or not at all, also when groups are nested', () => {
  const store = new Store(temporaryFolder());
  const groupKeys = () => store.settingKeys('group.').toSorted();
  const failingGroup = () =>
    store.atomic(() => {
      store.setSetting('group.inner', 1);
      throw new Error('refused');
    });
  const outerGroup = () =>
    store.atomic(() => {
      store.setSetting('group.outer', 1);
      failingGroup();
    });
  expect(outerGroup).toThrow('refused');
  expect(groupKeys()).toEqual([]);

  // A failure that the outer group copes with is no reason to lose either.
  store.atomic(() => {
    store.setSetting('group.outer', 2);
    expect(failingGroup).toThrow('refused');
  });
  expect(groupKeys()).toEqual(['group.inner', 'group.outer']);
  store.close();
});

test('what a killed process had reported as written is there, and no half of a group', async () => {
  const folder = temporaryFolder();
  const output = await killInTheMidst(
    `
    import { writeSync } from 'node:fs';
    import { Store } from ${STORE_MODULE};
    const store = new Store(${JSON.stringify(folder)});
    for (let turn = 1; ; turn += 1) {
      store.atomic(() => {
        store.setSetting('chat', turn);
        store.setSetting('queue', turn);
      });
      writeSync(1, turn + '\\n');
    }`,
    () => new Promise(resolve => setTimeout(resolve, 50)),
  );
  const reported = Number(output.trimEnd().split('\n').at(-1));
  // Start-up reads it like this, while nobody has tidied up after the killed process.
  expect(peekSetting(folder, 'chat', 0)).toBeGreaterThanOrEqual(reported);
  const store = new Store(folder);
  expect(store.getSetting('chat', 0)).toBeGreaterThanOrEqual(reported);
  expect(store.getSetting('queue', 0)).toBe(store.getSetting('chat', 0));
  store.close();
});

test.skipIf(process.platform === 'win32')(
  'a full disk undoes the whole group, whoever copes with it',
  () => {
    const folder = temporaryFolder();
    // The limit on the size of files stands in for the end of the disk.
    const { stdout } = spawnSync(
      'sh',
      [
        '-c',
        'ulimit -f 8000; exec "$0" "$@"',
        process.execPath,
        '--input-type=module',
        '--eval',
        `
    import { Store } from ${STORE_MODULE};
    const store = new Store(${JSON.stringify(folder)});
    store.setSetting('earlier', true);
    try {
      store.atomic(() => {
        store.setSetting('before', true);
        try {
          for (let row = 0; row < 200; row += 1) store.setSetting('big' + row, 'x'.repeat(100_000));
        } catch {
          console.log('disk full');
        }
        store.setSetting('after', true);
      });
    } catch {
      console.log('group failed');
    }
    store.setSetting('later', true);`,
      ],
      { encoding: 'utf8' },
    );
    expect(stdout).toBe('disk full\ngroup failed\n');
    const store = new Store(folder);
    expect(store.settingKeys('').toSorted()).toEqual(['earlier', 'later', 'searchBackfilled']);
    store.close();
  },
);

test('a setting can be read without opening the store', () => {
  const folder = temporaryFolder();
  expect(peekSetting(folder, 'settings', 'default')).toBe('default');
  expect(existsSync(join(folder, 'verdal.sqlite'))).toBe(false);
  const store = new Store(folder);
  store.setSetting('settings', { errorReports: false });
  expect(peekSetting(folder, 'settings', 'default')).toEqual({ errorReports: false });
  store.close();
  expect(peekSetting(folder, 'settings', 'default')).toEqual({ errorReports: false });
  expect(peekSetting(folder, 'missing', 'default')).toBe('default');
  execute(folder, `UPDATE settings SET value = '{"errorRep'`);
  expect(peekSetting(folder, 'settings', 'default')).toBe('default');
});

function modesOf(folder: string): number[] {
  return ['', '-wal', '-shm'].map(
    suffix => statSync(join(folder, `verdal.sqlite${suffix}`)).mode & 0o777,
  );
}

/** The names of the tables and of the indexes that have one of their own. */
function schemaOf(folder: string): Record<string, unknown[]> {
  using database = new DatabaseSync(join(folder, 'verdal.sqlite'));
  const names = (type: string) =>
    database
      .prepare('SELECT name FROM sqlite_schema WHERE type = ? AND sql IS NOT NULL ORDER BY name')
      .all(type)
      .map(row => row.name);
  return { table: names('table'), index: names('index') };
}

function execute(folder: string, sql: string): void {
  using database = new DatabaseSync(join(folder, 'verdal.sqlite'));
  database.exec(sql);
}
