import { expect, onTestFinished, test, vi } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { startEngineServer } from '../../../../../test/support/servers/engine-server.ts';
import { startTestServer } from '../../../../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { OPENCODE_VERSION } from '../../opencode/engine-version.ts';
import { RemoteConnections } from './remote-connections.ts';

const PASSWORD = 'a long password';

test('an engine is connected only with the right password, and only while it asks for one', async () => {
  const { store, database } = openedStore();
  const servers = new RemoteConnections(store, testVault());
  onTestFinished(() => servers.close());
  const [guarded, open] = await Promise.all([startEngineServer(PASSWORD), startEngineServer()]);
  const add = (port: number, password: string) =>
    servers.add({
      name: 'Engine',
      address: `http://127.0.0.1:${port}`,
      username: 'opencode',
      password,
      kind: 'opencode',
    });
  const connected = await add(guarded.port, PASSWORD);
  expect(connected).toMatchObject({ status: 'connected', version: OPENCODE_VERSION, error: null });
  const refused = { status: 'error', error: 'remote-authentication-rejected' };
  expect(await add(guarded.port, 'another')).toMatchObject(refused);
  const unguarded = { status: 'error', error: 'remote-authentication-not-enforced' };
  expect(await add(open.port, PASSWORD)).toMatchObject(unguarded);

  const { sdk, v2 } = await servers.clients(connected.id, '/');
  expect((await v2.path.get()).data?.directory).toBe('/');
  expect((await sdk.project.list()).response.status).toBe(200);
  const { stream } = await v2.event.subscribe();
  expect((await stream.next()).value).toMatchObject({ type: 'server.connected' });
  const control = servers.directControl(connected.id, '/', 'projects.list');
  await expect(control).rejects.toThrow('remote-server-features-unavailable');
  const rows = database.prepare('SELECT value FROM settings').all();
  expect(JSON.stringify(rows)).not.toContain(PASSWORD);
});

test('a server with a certificate of its own is trusted once that is known', async () => {
  const { input } = await startTestServer();
  const { caPem, ...unknown } = input;
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  expect((await servers.add(unknown)).error).toBe('remote-certificate-rejected');
  const { id, status } = await servers.add(input);
  expect(status).toBe('connected');
  expect(await servers.matchesCertificate(id, caPem ?? '')).toBe(true);
  expect(await servers.capabilities(id, '/')).toMatchObject({ version: expect.any(String) });
});

test('a server that goes away without a word is soon shown so, and comes back by itself', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const server = await startTestServer({ kind: 'supervisor' });
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const { id } = await servers.add(server.input);
  const status = () => servers.get(id).status;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(status()).toBe('connected');
  await server.goDown();
  vi.advanceTimersByTime(15_000);
  await expect.poll(status, { timeout: PATIENCE_MS }).toBe('error');
  await server.comeBack();
  await expect.poll(status, { timeout: PATIENCE_MS }).toBe('connected');
});
