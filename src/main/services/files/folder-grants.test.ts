import { mkdirSync, rmSync, symlinkSync } from 'node:fs';
import { join, sep } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { Store } from '../store/store.ts';
import { FolderGrants } from './folder-grants.ts';

const log = vi.fn();
const noSeed = () => [];
let home: string;
let profile: string;
let store: Store;

beforeEach(() => {
  log.mockClear();
  home = temporaryFolder();
  profile = folder('data', 'profile');
  const opened = new Store(profile);
  store = opened;
  onTestFinished(() => opened.close());
});

function folder(...names: readonly string[]): string {
  const path = join(home, ...names);
  mkdirSync(path, { recursive: true });
  return path;
}

function link(name: string, target: string): string {
  symlinkSync(target, join(home, name));
  return join(home, name);
}

const open = (seed: () => readonly string[] = noSeed) =>
  new FolderGrants(store, seed, log, profile);

test('a granted folder stays granted until exactly that one is withdrawn', () => {
  const grants = open();
  const [outer, inner] = [join(home, 'a'), join(home, 'a', 'b')];
  expect([outer, inner, `${outer}${sep}`, join(inner, '..')].map(path => grants.add(path))).toEqual(
    [null, null, null, null],
  );
  expect(open().list()).toEqual([outer, inner]);
  expect(grants.remove(join(outer, 'c'))).toBe(false);
  expect(grants.remove(`${outer}${sep}`)).toBe(true);
  expect(open().list()).toEqual([inner]);
  expect(grants.allows(join(inner, 'file'))).toBe(true);
  expect(grants.allows(join(inner, '..', 'file'))).toBe(false);
});

test('what could not be stored is not granted', () => {
  const grants = open();
  vi.spyOn(store, 'setSetting').mockImplementation(() => {
    throw new Error('disk full');
  });
  expect(() => grants.add(join(home, 'a'))).toThrow('disk full');
  expect(grants.list()).toEqual([]);
});

test('the agent never gets the data of the application, by whatever way', () => {
  const grants = open();
  const toProfile = link('to profile', profile);
  const ways = [
    '/',
    home,
    profile,
    join(profile, 'work'),
    toProfile,
    link('to data', join(home, 'data')),
    // Not there yet: the link on its way counts all the same.
    join(toProfile, 'new', 'folder'),
  ];
  expect(ways.map(way => grants.add(way))).toEqual(ways.map(() => 'contains-app-data'));
  expect(['a', '', `${home}/a\0b`].map(path => grants.add(path))).toEqual(Array(3).fill('invalid'));
  expect(grants.list()).toEqual([]);
});

test('the folders of a profile that has no list yet are taken over once', () => {
  const [a, b] = [join(home, 'a'), join(home, 'b')];
  const seeded = open(() => [b, a, `${b}${sep}`, 'project_1', profile, b]);
  expect(seeded.list()).toEqual([b, a]);
  seeded.remove(a);
  seeded.remove(b);
  expect(open(() => [a]).list()).toEqual([]);

  store.setSetting('grants.folders', [a, 7, profile, 'relative']);
  expect(open().list()).toEqual([a]);
});

const task = (...paths: readonly string[]): TaskSettings => ({
  ...DEFAULT_TASK_SETTINGS,
  folders: paths.map(path => ({ path, mode: 'rw' })),
});

test('a task keeps only folders that really lie in granted ones', async () => {
  const grants = open();
  const granted = folder('granted');
  const outside = folder('outside');
  const real = folder('real');
  grants.add(granted);
  grants.add(link('picked', real));
  const kept = [
    granted,
    folder('granted', 'inner'),
    join(granted, 'new', 'folder'),
    join(home, 'picked', 'new'),
    link('granted/within', real),
    // Leads nowhere at all, which must be found out in good time.
    link('granted/round', join(granted, 'round', 'round')),
  ];
  const settings = task(...kept);
  expect(await grants.filter(settings)).toBe(settings);
  expect(log).not.toHaveBeenCalled();

  const dropped = [
    outside,
    `${granted}/../outside`,
    link('granted/out', outside),
    join(granted, 'out', 'new'),
    link('granted/out later', join(home, 'not mounted yet')),
  ];
  expect(await grants.filter(task(...dropped, granted))).toEqual(task(granted));
  expect(log).toHaveBeenCalledExactlyOnceWith('grants: dropped 5 folder(s) the user did not pick');
});

test('a granted folder that became a link to the application data gives nothing', async () => {
  const grants = open();
  const later = join(home, 'later');
  expect(grants.add(later)).toBeNull();
  link('later', profile);
  expect(await grants.filter(task(later, join(later, 'work')))).toEqual(task());
});

test('a grant that is withdrawn while links are followed no longer counts', async () => {
  const grants = open();
  const [a, b] = [folder('a'), folder('b')];
  grants.add(a);
  grants.add(b);
  const filtered = grants.filter(task(a, b, link('a/to b', b)));
  grants.remove(b);
  expect(await filtered).toEqual(task(a));
});

test('a link that takes the place of a granted folder grants nothing', async () => {
  const [outer, outside] = [folder('outer'), folder('outside')];
  const inner = folder('outer', 'inner');
  const grants = open();
  grants.add(outer);
  grants.add(inner);
  rmSync(inner, { recursive: true });
  link('outer/inner', outside);
  for (const known of [grants, open()]) {
    expect(known.places()).toEqual([outer, inner]);
    expect(await known.filter(task(inner))).toEqual(task());
  }
  // Also when it is picked again: whoever works in the outer folder can have laid the link.
  expect(grants.add(inner)).toBe('invalid');
  expect(open().places()).toEqual([outer, inner]);
  // This one only the user can have laid.
  rmSync(outer, { recursive: true });
  link('outer', outside);
  expect(grants.add(outer)).toBeNull();
  expect(open().places()).toEqual([outside, inner]);
});
