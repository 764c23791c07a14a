import { chmodSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { Store } from '../src/main/services/store/store.ts';
import { type App, startApp } from './support/application/app.ts';
import { disposableFolder } from './support/disposable-folder.ts';
import { chat } from './support/records/chat-records.ts';

const folder = disposableFolder();
const dataDir = join(folder.path, 'data');
const granted = join(folder.path, 'granted');
const saved = join(folder.path, 'saved');
const notes = join(granted, 'notes.txt');
const outside = join(folder.path, 'outside.txt');
const OUTSIDE = /^invalid call: path is outside the folders the user granted and the work folders$/;
let app: App;

beforeAll(async () => {
  for (const path of [dataDir, join(granted, 'inner'), saved]) mkdirSync(path, { recursive: true });
  for (const file of [notes, outside, join(granted, 'run.sh')]) writeFileSync(file, 'text');
  prepareProfile();
  app = await startApp({
    dataDir,
    env: {
      TARN_VERDAL_TEST_SAVE_DIR: saved,
      TARN_VERDAL_TEST_SHELL_LOG: '1',
      XDG_DATA_HOME: folder.path,
    },
  });
});

afterAll(async () => {
  await app?.[Symbol.asyncDispose]();
  folder.remove();
});

test("the page works with the user's files", async () => {
  const names = ((await app.call('files.list', granted)) as { name: string }[]).map(
    ({ name }) => name,
  );
  expect(names).toEqual(['inner', 'notes.txt', 'run.sh']);
  await app.call('files.write', notes, 'changed');
  expect(await app.call('files.read', notes)).toMatchObject({ kind: 'text', text: 'changed' });
  const query = { text: 'CHANGE', caseSensitive: false, regexp: false, wholeWord: false };
  const wanted = { ...query, include: '', exclude: '' };
  expect(await app.call('files.searchText', granted, wanted)).toEqual({
    files: [{ path: notes, matches: [{ line: 1, text: 'changed', ranges: [[0, 6]] }] }],
    truncated: false,
  });
  // Only files of the searched folder are touched.
  const inner = join(granted, 'inner');
  const replaced = (folder: string) =>
    app.call('files.replaceText', folder, wanted, 'chang', [notes, outside]);
  expect(await replaced(inner)).toEqual({ files: 0, replacements: 0, failed: [] });
  expect(await replaced(granted)).toEqual({ files: 1, replacements: 1, failed: [] });
  expect(await app.call('files.read', notes)).toMatchObject({ text: 'changd' });
  const renamed = await app.call('files.rename', notes, 'plan.txt');
  const moved = await app.call('files.move', renamed, join(granted, 'inner'));
  expect(await app.call('files.find', granted, 'plan')).toEqual([
    { path: moved, rel: 'inner/plan.txt' },
  ]);
  expect(await app.call('files.attachPath', moved)).toMatchObject([{ name: 'plan.txt', size: 6 }]);
  expect(await app.call('files.remove', moved)).toBe('trash');
  expect(readFileSync(join(folder.path, 'Trash/files/plan.txt'), 'utf8')).toBe('changd');
  writeFileSync(notes, 'text');
});

test.each([
  ['files.read'],
  ['files.list'],
  ['files.open'],
  ['files.showInFolder'],
  ['files.write', 'text'],
  ['files.rename', 'new.txt'],
  ['files.move', granted],
  ['files.remove'],
  ['files.attachPath'],
  ['files.saveCopy'],
  ['files.previewUrl'],
  ['files.documentPreview'],
])('%s touches nothing outside the granted folders', async (method, ...rest) => {
  await expect(app.call(method, outside, ...rest)).rejects.toThrow(OUTSIDE);
  expect(readFileSync(outside, 'utf8')).toBe('text');
});

test('a script is shown in its folder and never started', async () => {
  expect(await app.call('files.open', notes)).toBe(true);
  expect(await app.call('files.open', join(granted, 'run.sh'))).toBe(false);
  await expect.poll(() => app.output).toContain(`shell: open ${notes}`);
  await expect.poll(() => app.output).toContain(`shell: show ${join(granted, 'run.sh')}`);
});

test.each([
  ['a program without an extension is not', 'report', '#!/bin/sh\n', false],
  ['a text on a disk where every file may run is', 'letter.txt', 'Dear all', true],
])('%s opened', async (_, name, text, opens) => {
  const file = join(granted, 'inner', name);
  writeFileSync(file, text, { mode: 0o755 });
  expect(await app.call('files.open', file)).toBe(opens);
  await expect.poll(() => app.output).toContain(`shell: ${opens ? 'open' : 'show'} ${file}`);
});

test('a web page runs in a frame with the files beside it, and without the bridge', async () => {
  const page = join(granted, 'inner', 'my page.html');
  writeFileSync(page, '<script type="module" src="page.js"></script>');
  writeFileSync(
    join(granted, 'inner', 'page.js'),
    `const asked = ['page.js', '../notes.txt'].map(async name => (await fetch(name)).status);
    parent.postMessage([typeof tarn, ...(await Promise.all(asked))], '*');`,
  );
  const src = JSON.stringify(await app.call('files.previewUrl', page));
  const told = await app.evaluate(`new Promise(resolve => {
    addEventListener('message', ({ data }) => resolve(data));
    document.body.append(Object.assign(document.createElement('iframe'), { src: ${src} }));
  })`);
  expect(told).toEqual(['undefined', 200, 403]);
});

test('a chat has a work folder, which is made when it is needed', async () => {
  expect(await app.call('files.workFolder', 'chat-1')).toMatchObject({ files: [] });
  const path = (await app.call('files.workFolderPath', 'chat-1')) as string;
  writeFileSync(join(path, 'result.txt'), 'done');
  const listing = await app.call('files.workFolder', 'chat-1');
  expect(listing).toMatchObject({ path, files: [{ rel: 'result.txt', size: 4 }] });
  expect(await app.call('files.openWorkFolder', 'chat-1')).toBe(true);
  await expect(app.call('files.workFolderPath', 'chat-2')).rejects.toThrow('unknown-chat');
  await expect(app.call('files.workFolderPath', '../chat-1')).rejects.toThrow('not a folder id');
});

test('an exported file keeps the permissions of the one that it replaces', async () => {
  const target = join(saved, 'Chat.MD');
  expect(await app.call('files.saveText', 'a/Chat.MD', 'one')).toBe(target);
  chmodSync(target, 0o750);
  await app.call('files.saveText', 'Chat.MD', 'two');
  expect(readFileSync(target, 'utf8')).toBe('two');
  expect(statSync(target).mode & 0o777).toBe(0o750);
  await expect(app.call('files.saveText', 'Chat.txt', 'text')).rejects.toThrow('end with .md');
  expect(await app.call('files.saveCopy', notes)).toBe(join(saved, 'notes.txt'));
  expect(existsSync(join(saved, 'notes.txt'))).toBe(true);
});

test.each([
  ['files.showInFolder', 'tarn-remote://server-chat/a.txt', [], 'operation-not-supported'],
  ['files.read', 'tarn-remote://server-chat/a.txt', [], 'unknown-remote-session'],
  ['files.rename', 'tarn-remote://server-chat/a.txt', ['a/b'], 'file-entry-name-invalid'],
  ['files.openWorkFolder', 'server-chat', [], 'remote-folder-is-not-a-local-folder'],
  ['folders.revoke', 'tarn-remote://server-chat/', [], 'operation-not-supported'],
])('%s of %s is refused', async (method, place, rest, code) => {
  await expect(app.call(method, place, ...rest)).rejects.toThrow(code);
});

test('a withdrawn folder is closed at once and named nowhere', async () => {
  expect(await app.call('folders.list')).toEqual([granted]);
  await app.evaluate(
    `void (globalThis.told = [], tarn.window.onSettingsChanged(settings => told.push(settings)))`,
  );
  expect(await app.call('folders.revoke', join(granted, 'inner'))).toBe(false);
  expect(await app.call('folders.revoke', `${granted}/`)).toBe(true);
  expect(await app.call('folders.list')).toEqual([]);
  expect(await app.call('settings.load')).toMatchObject({ recentFolders: [] });
  await expect.poll(() => app.evaluate('told')).toMatchObject([{ recentFolders: [] }]);
  await expect(app.call('files.read', notes)).rejects.toThrow(OUTSIDE);
});

function prepareProfile(): void {
  const store = new Store(dataDir);
  store.setSetting('grants.folders', [granted]);
  store.setSetting('settings', { recentFolders: [granted] });
  store.putChat(chat('chat-1'), null);
  const executionTarget = {
    kind: 'remote',
    connectionId: 'server',
    directory: '/project',
  } as const;
  const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget };
  store.putChat(chat('server-chat', { settings }), null);
  store.close();
}
