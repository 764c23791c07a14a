import { mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { MessageBoxOptions } from '../../../shell/shell.ts';
import type { LiveSettings } from '../../core/settings/settings-service.ts';
import { writeExport } from '../../services/files/chosen-paths.ts';
import { FileAccess } from '../../services/files/file-access.ts';
import { FolderGrants } from '../../services/files/folder-grants.ts';
import { createGates } from './create-gates.ts';
import { grantedFolders } from './granted-folders.ts';
import { HOST_ACCESS_GRANT_MS, HostAccess } from './host-access.ts';
import { fileSaver } from './save-target.ts';

afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['the same operation', 'chat:1', 'chat:1', true],
  ['another operation', 'chat:1', 'chat:2', false],
  ['any operation, when it names none', undefined, 'chat:1', true],
  ['a call that names none', 'chat:1', undefined, false],
])('a confirmation serves %s: %s for %s is %s', (_, confirmed, asked, allowed) => {
  const access = new HostAccess(() => 'window 1');
  access.confirm(confirmed);
  expect(access.take(asked)).toBe(allowed);
  expect(access.take(asked)).toBe(false);
});

test('a confirmation serves its own caller, for half an hour after the last one', () => {
  vi.useFakeTimers();
  let caller = '1';
  const access = new HostAccess(() => caller);
  access.confirm('defaults');
  vi.advanceTimersByTime(HOST_ACCESS_GRANT_MS - 1);
  access.confirm('defaults');
  caller = 'peer:abc';
  expect(access.take('defaults')).toBe(false);
  caller = '1';
  vi.advanceTimersByTime(HOST_ACCESS_GRANT_MS - 1);
  expect(access.take('defaults')).toBe(true);
  expect(access.take('defaults')).toBe(false);
  access.confirm();
  vi.advanceTimersByTime(HOST_ACCESS_GRANT_MS);
  expect(access.take('defaults')).toBe(false);
});

test('a task keeps the folders that really lie inside the grants', async () => {
  const folder = temporaryFolder();
  const granted = join(folder, 'granted');
  const inside = join(granted, 'inside');
  const outside = join(folder, 'outside');
  const link = join(granted, 'link');
  const back = join(folder, 'back');
  mkdirSync(inside, { recursive: true });
  mkdirSync(outside);
  symlinkSync(outside, link);
  symlinkSync(inside, back);
  const quiet = (...paths: string[]) => grantedFolders(taskWith(paths), [granted], false);
  const kept = await quiet(granted, outside, back, link, 'relative', join(granted, 'missing'));
  expect(kept).toEqual(taskWith([granted, back]));

  const whole = taskWith([inside]);
  expect(await grantedFolders(whole, [granted], true)).toBe(whole);
  await expect(grantedFolders(taskWith([inside, link]), [granted], true)).rejects.toThrow(
    `folder is outside the folders granted to the agent: ${link}`,
  );
});

test('a task gives up its isolation only with a confirmation, which serves once', async () => {
  const { gates } = openedGates();
  const [isolated, open] = [isolatedTask, DEFAULT_TASK_SETTINGS];
  const refusal = 'a task without isolation needs the user to confirm it';
  expect(gates.gateIsolation(isolated, null)).toBe(isolated);
  expect(gates.gateIsolation(open, open)).toBe(open);
  expect(() => gates.gateIsolation(open, null, 'create:1')).toThrow(refusal);
  expect(() => gates.gateIsolation(open, isolated, 'chat:1')).toThrow(refusal);
  await gates.confirmHostAccess('chat:1');
  expect(gates.gateIsolation(open, isolated, 'chat:1')).toBe(open);
  expect(() => gates.gateIsolation(open, isolated, 'chat:1')).toThrow(refusal);
});

test('a saved default task keeps its isolation until the user confirms the change', async () => {
  const { gates, doc } = openedGates();
  const open: TaskSettings = { ...DEFAULT_TASK_SETTINGS, approvals: 'always' };
  expect(await gates.defaultTaskFromSave(open)).toEqual(open);
  doc.defaultTask = isolatedTask;
  expect(await gates.defaultTaskFromSave(open, 'pick')).toEqual({ ...open, isolation: 'vm' });
  await gates.confirmHostAccess('defaults:pick');
  expect(await gates.defaultTaskFromSave(open, 'pick')).toEqual(open);
});

test('a chat of this computer is checked with its folder as the project', async () => {
  const { gates, store, checked } = openedGates();
  const executionTarget = { kind: 'remote', connectionId: 'server', directory: '/p' } as const;
  store.putChat(chat('local', { folder: '/project' }), null);
  store.putChat(chat('remote', { settings: { ...isolatedTask, executionTarget } }), null);
  for (const id of ['local', 'remote', 'unknown']) await gates.fenceLocalChat(id);
  expect(checked).toEqual([{ ...DEFAULT_TASK_SETTINGS, projectPath: '/project' }]);
});

test("only a folder with the application's own data is explained to the user", async () => {
  const { gates, boxes } = openedGates();
  await gates.refusedFolder('invalid');
  expect(boxes).toEqual([]);
  await gates.refusedFolder('contains-app-data');
  expect(boxes).toMatchObject([{ message: 'This folder cannot be given to the agent' }]);
});

const isolatedTask: TaskSettings = { ...DEFAULT_TASK_SETTINGS, isolation: 'vm' };

function openedGates() {
  const { store } = openedStore();
  const doc: LiveSettings = {};
  const boxes: MessageBoxOptions[] = [];
  const checked: TaskSettings[] = [];
  const gates = createGates({
    platform: {
      localExecution: true,
      packaged: true,
      messageBox: async options => boxes.push(options),
      openDialog: async () => [],
      openPath: async () => '',
      async showItemInFolder() {},
    },
    store,
    settings: { doc, language: () => 'en' },
    grants: new FolderGrants(store, () => []),
    projectHomes: { assertLocal: task => void checked.push(task) },
    closing: () => false,
    caller: () => '1',
  });
  return { gates, store, doc, boxes, checked };
}

function taskWith(paths: readonly string[]): TaskSettings {
  return { ...DEFAULT_TASK_SETTINGS, folders: paths.map(path => ({ path, mode: 'rw' })) };
}

test('a file is saved where the user chose, but not by a link that an agent laid there', async () => {
  const { platform, folder } = testPlatform();
  const granted = join(folder, 'granted');
  const outside = join(folder, 'outside');
  mkdirSync(granted);
  mkdirSync(outside);
  symlinkSync(outside, join(granted, 'link'));
  const access = new FileAccess({ grants: () => [granted], workRoot: join(folder, 'work') });
  const saved = vi.fn(async () => {});
  const chosen = { place: outside };
  const desktop = {
    ...platform,
    saved,
    saveDialog: async ({ defaultPath = '' }) => join(chosen.place, basename(defaultPath)),
  };
  const save = fileSaver(desktop, access);
  const write = (place: string) => writeExport(place, 'text');
  expect(await save('a.md', write)).toBe(join(outside, 'a.md'));
  expect(saved).toHaveBeenCalledExactlyOnceWith(join(outside, 'a.md'));

  chosen.place = join(granted, 'link');
  await expect(save('b.md', write)).rejects.toThrow('outside the folders');
  expect(readdirSync(outside)).toEqual(['a.md']);
  expect(saved).toHaveBeenCalledOnce();
});
