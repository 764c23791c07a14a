import { expect, test, vi } from 'vitest';
import type { MessageBoxOptions } from '../../../../shell/shell.ts';
import { RemoteControlShell } from './remote-control-shell.ts';

const box = { type: 'none', title: 'Export', message: 'Go on?', detail: '', buttons: ['a', 'b'] };

function shell() {
  const boxes: MessageBoxOptions[] = [];
  const saveFile = vi.fn(async (_name: string, _bytes: Uint8Array) => {});
  const openExternal = vi.fn(async (_url: string) => {});
  const answers = new RemoteControlShell({
    async dialog(shown) {
      boxes.push(shown);
      return 1;
    },
    saveFile,
    openExternal,
    emit() {},
    deviceName: () => 'Office',
  });
  const ask = (method: string, params: unknown) => answers.request('device', method, params);
  return { answers, ask, boxes, saveFile, openExternal };
}

test('the user sees which computer asks, and a file gets a name that leads nowhere', async () => {
  const { ask, boxes, saveFile } = shell();
  expect(await ask('shell.messageBox', { box })).toEqual({ response: 1 });
  expect(boxes).toMatchObject([{ title: 'Office: Export', message: 'Office — Go on?' }]);
  await ask('shell.saveFile', { name: '../a:b?.txt', data: 'YWJj' });
  expect(saveFile).toHaveBeenCalledWith('.._a_b_.txt', Buffer.from('abc'));
});

test.each([
  ['shell.messageBox', { box: { ...box, buttons: Array(7).fill('x') } }],
  ['shell.openExternal', { url: 'file:///etc/passwd' }],
  ['shell.openExternal', { url: 'https://example.org/ --flag' }],
  ['shell.openPath', { path: '/etc' }],
])('%s is refused with %j', async (method, params) => {
  const { ask, boxes, openExternal } = shell();
  await expect(ask(method, params)).rejects.toThrow();
  expect([boxes.length, openExternal.mock.calls.length]).toEqual([0, 0]);
});

test('whoever waits for a choice hears of the end of this application', async () => {
  const { answers, ask } = shell();
  const picked = ask('shell.openDialog', { kind: 'folder' });
  answers.close();
  expect(await picked).toEqual({ paths: [] });
  await expect(ask('shell.openDialog', { kind: 'folder' })).rejects.toThrow('offline');
});
