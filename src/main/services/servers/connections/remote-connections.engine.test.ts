import { expect, onTestFinished, test } from 'vitest';
import { startEngineServer, startTlsFront } from '../../../../../test/support/engine-server.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { certificate } from '../../egress-proxy/fixtures/certificate.ts';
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
  const control = servers.directControl(connected.id, '/', 'projects.list');
  await expect(control).rejects.toThrow('remote-server-features-unavailable');
  const rows = database.prepare('SELECT value FROM settings').all();
  expect(JSON.stringify(rows)).not.toContain(PASSWORD);
});

test('a server with a certificate of its own is trusted once that is known', async () => {
  const { port } = await startEngineServer(PASSWORD);
  const loopbackPorts = { 'site.local': await startTlsFront(port) };
  const servers = new RemoteConnections(openedStore().store, testVault(), loopbackPorts);
  onTestFinished(() => servers.close());
  const server = {
    name: 'Engine',
    address: 'https://site.local',
    username: 'opencode',
    password: PASSWORD,
    kind: 'opencode',
  } as const;
  expect((await servers.add(server)).error).toBe('remote-certificate-rejected');
  const trusted = await servers.add({ ...server, caPem: certificate.cert });
  expect(trusted.status).toBe('connected');
  expect(await servers.matchesCertificate(trusted.id, certificate.cert)).toBe(true);
});
