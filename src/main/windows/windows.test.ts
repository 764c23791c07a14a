import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { disposableFolder } from '../../../test/support/disposable-folder.ts';
import { createChromiumShell } from '../../shell/chromium/chromium-shell.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { developmentSwitches } from '../development-switches.ts';
import { AppWindows } from './windows.ts';

const dist = join(import.meta.dirname, '../../../dist');
const folder = disposableFolder();
const stateFile = join(folder.path, 'window-state.json');
const page = join(folder.path, 'index.html');
const shell = createChromiumShell({
  applicationName: 'Windows Test',
  packaged: false,
  windowScripts: join(dist, 'window'),
});
const failures: unknown[] = [];
let lastClosed = 0;
let closesToTray = false;
const windows = new AppWindows({
  shell,
  switches: developmentSwitches({}, false),
  entry: { devUrl: null, file: page },
  bridgeFile: join(dist, 'window/bridge.js'),
  stateFile,
  onLoadFailure: (_, last) => failures.push(last),
  onFocused() {},
  language: () => 'en',
  closesToTray: () => closesToTray,
  trayAppears: async () => closesToTray,
  onClosed() {},
  onLastClosed: () => {
    lastClosed += 1;
  },
});
let first: ShellWindow;

beforeAll(async () => {
  writeFileSync(page, '<!doctype html><h1>A page</h1>');
  shell.moveData(folder.path);
  await shell.start({
    unseen: true,
    permissions: [],
    pageHeaders: () => ({}),
    onRefusedHost: () => {},
  });
  first = await windows.createWindow();
});

afterAll(async () => {
  await shell.stop();
  folder.remove();
});

test('a window appears once its page is drawn', async () => {
  await expect.poll(() => first.state.visible).toBe(true);
});

test('a command waits for a page that does not listen yet', async () => {
  await windows.sendCommand('settings');
  const heard = await shell.windows[0]?.devtools.send('Runtime.evaluate', {
    expression: 'new Promise(resolve => tarn.window.onCommand(resolve))',
    awaitPromise: true,
  });
  expect(heard?.result.value).toBe('settings');
});

test('a page that cannot load takes only its own window with it', async () => {
  const text = readFileSync(page);
  rmSync(page);
  const broken = await windows.createWindow();
  await expect.poll(() => failures).toEqual([false]);
  expect(broken.closed).toBe(true);
  expect(windows.all).toEqual([first]);
  writeFileSync(page, text);
});

test('the main window is the one focused last, then one that is left', async () => {
  const second = await windows.createWindow();
  await expect.poll(() => windows.main).toBe(second);
  first.focus();
  await expect.poll(() => windows.main).toBe(first);
  second.focus();
  await expect.poll(() => windows.main).toBe(second);
  second.close();
  await expect.poll(() => windows.main).toBe(first);
  expect(lastClosed).toBe(0);
});

test('with a tray a closed window only hides, and one that begins hidden stays so', async () => {
  closesToTray = true;
  first.close();
  await expect.poll(() => first.state.visible).toBe(false);
  expect(windows.all).toEqual([first]);
  await windows.showWindow();
  await expect.poll(() => first.state.visible).toBe(true);

  const hidden = await windows.createWindow(true);
  await expect.poll(() => textOf(1)).toBe('A page');
  expect(hidden.state.visible).toBe(false);
  first.close();
  await windows.showAll();
  expect(windows.all.map(({ state }) => state.visible)).toEqual([true, true]);
  hidden.destroy();
  await expect.poll(() => windows.all).toEqual([first]);
  closesToTray = false;
});

test.each([
  ['a crashed page', 'Page.crash'],
  ['a killed browser', 'Browser.crash'],
])('after %s its window opens again', async (_, end) => {
  shell.windows[0]?.devtools.sendRaw(end).catch(() => {});
  await expect.poll(() => first.closed).toBe(true);
  await expect.poll(() => windows.main?.state.visible).toBe(true);
  await expect.poll(() => textOf(0)).toBe('A page');
  expect(lastClosed).toBe(0);
  first = windows.all[0] ?? first;
});

test('a window opens where the last one closed, maximised if that was', async () => {
  const bounds = { x: 100, y: 50, width: 1000, height: 700 };
  await first.setBounds(bounds);
  first.maximize();
  await expect.poll(() => first.state.maximized).toBe(true);
  first.close();
  await expect.poll(() => lastClosed).toBe(1);
  const next = await windows.createWindow();
  await expect.poll(() => next.state).toMatchObject({ maximized: true, normalBounds: bounds });
});

async function textOf(window: number): Promise<unknown> {
  return shell.windows[window]?.devtools.evaluate('document.body?.textContent').catch(() => '');
}
