import { expect, test } from 'vitest';
import { server } from '../../../test/support/records/server.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';

const INPUT = {
  name: 'Own',
  address: 'https://own.test',
  username: 'opencode',
  password: 'secret',
  kind: 'opencode',
} as const;

test.each([
  ['incompatible', 'remote-version-mismatch', 'remote-version-mismatch'],
  ['error', null, 'remote-connection-failed'],
] as const)('keeps no server that can’t be connected (%s, %s)', async (status, error, code) => {
  const { app, argumentsOf } = await startScriptedWindow({
    'remote.add': server({ status, error }),
    'remote.remove': undefined,
  });
  await expect(app.servers.add(INPUT)).rejects.toMatchObject({ code });
  expect(argumentsOf('remote.remove')).toEqual([['own']]);
});

test('shows what the user does at once, does it in turn, and takes back what fails', async () => {
  const window = await startScriptedWindow({
    'remote.list': [server({ status: 'disconnected' })],
    'remote.remove': new Error('no'),
    'remote.disconnect': undefined,
  });
  const { app, argumentsOf } = window;
  const statuses = () => app.store.get().remoteConnections.map(({ status }) => status);
  const answer = window.hold('remote.connect');
  const connecting = [app.servers.connect('own'), app.servers.connect('own')];
  expect(statuses()).toEqual(['connecting']);
  const disconnecting = app.servers.disconnect('own');
  expect(statuses()).toEqual(['disconnected']);
  expect(argumentsOf('remote.disconnect')).toEqual([]);
  answer(server());
  await Promise.all([...connecting, disconnecting]);
  expect(argumentsOf('remote.connect')).toHaveLength(1);
  const removing = app.servers.remove('own');
  expect(statuses()).toEqual([]);
  await expect(removing).rejects.toThrow('no');
  expect(statuses()).toEqual(['disconnected']);
});
