import { expect, onTestFinished, test } from 'vitest';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import type { RemoteConnectionInput } from '../../../../domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { certificate } from '../../egress-proxy/fixtures/certificate.ts';
import { RemoteConnections } from './remote-connections.ts';

/** Nothing listens there. */
const SERVER: RemoteConnectionInput = {
  name: 'Server',
  address: 'http://127.0.0.1:9',
  username: 'ann',
  password: 'secret password',
  kind: 'opencode',
};

function opened() {
  const { store } = openedStore();
  const open = () => {
    const servers = new RemoteConnections(store, testVault());
    onTestFinished(() => servers.close());
    return servers;
  };
  return { store, open, servers: open() };
}

test('a server that is added again gets its old id back', async () => {
  const { servers, open } = opened();
  const { id } = await servers.add(SERVER);
  expect((await servers.add(SERVER)).id).not.toBe(id);
  for (const { id: saved } of servers.list()) servers.remove(saved);
  servers.close();

  const later = open();
  const others = [
    { ...SERVER, username: 'bob' },
    { ...SERVER, caPem: certificate.cert },
    { ...SERVER, kind: 'supervisor' },
  ] as const;
  for (const other of others) expect((await later.add(other)).id).not.toBe(id);
  // The one that was forgotten last comes first.
  const back = [await later.add({ ...SERVER, name: 'Other name' }), await later.add(SERVER)];
  expect(back.map(server => server.id)).toContain(id);
});

test('what is refused changes nothing', async () => {
  const { servers, open } = opened();
  const damaged = `${certificate.cert}word\n${certificate.cert}`;
  const refusals: readonly [Partial<RemoteConnectionInput>, string][] = [
    [{ address: 'http://host.example' }, 'HTTPS or a local authenticated tunnel is required'],
    [{ kind: 'cloud' }, 'remote-cloud-existing-login-required'],
    [{ caPem: damaged }, 'remote-invalid-ca-certificate'],
    [{ username: 'a:b' }, 'username'],
  ];
  for (const [fields, reason] of refusals) {
    await expect(servers.add({ ...SERVER, ...fields })).rejects.toThrow(reason);
  }
  expect(servers.list()).toEqual([]);

  const added = await Promise.allSettled(Array.from({ length: 33 }, () => servers.add(SERVER)));
  expect(added.filter(({ status }) => status === 'fulfilled')).toHaveLength(32);
  expect(added.at(-1)).toMatchObject({ reason: { message: 'remote-connection-limit' } });
  servers.close();
  expect(open().list()).toHaveLength(32);
});

test('of damaged lists the good rows are used, and the whole is kept', async () => {
  const { store, servers, open } = opened();
  const { id } = await servers.add(SERVER);
  servers.remove(id);
  await servers.add({ ...SERVER, username: 'bob' });
  servers.close();
  for (const key of ['remoteConnections', 'remoteConnectionIdentities']) {
    const [row, ...rows] = store.getSetting(key, []) as unknown[];
    store.setSetting(key, [row, { damaged: true }, ...rows]);
  }
  const later = open();
  expect(later.list()).toMatchObject([{ username: 'bob', nameSource: 'custom' }]);
  expect(store.getSetting('remoteConnectionsQuarantine', [])).toHaveLength(2);
  expect((await later.add(SERVER)).id).toBe(id);
});

test('of removed servers those are remembered to which chats belong', async () => {
  const { store, servers, open } = opened();
  const { id } = await servers.add(SERVER);
  servers.remove(id);
  servers.close();
  const [identity] = store.getSetting('remoteConnectionIdentities', []) as [object];
  const others = Array.from({ length: 255 }, (_, at) => ({
    ...identity,
    id: at.toString(16).padStart(24, '0'),
    username: `user ${at}`,
    forgottenAt: Date.now(),
  }));
  store.setSetting('remoteConnectionIdentities', [identity, ...others]);
  const bind = (connectionId: string) => {
    const executionTarget = { kind: 'remote', connectionId, directory: '/' } as const;
    const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget };
    store.putChat(chat(`on ${connectionId}`, { settings }), null);
  };
  bind(id);
  const later = open();
  const added = await later.add({ ...SERVER, username: 'new' });
  expect((await later.add(SERVER)).id).toBe(id);

  for (const other of others) bind(other.id);
  bind(added.id);
  const full = later.add({ ...SERVER, username: 'one too many' });
  await expect(full).rejects.toThrow('remote-connection-identity-limit');
  expect(later.list()).toHaveLength(2);
});
