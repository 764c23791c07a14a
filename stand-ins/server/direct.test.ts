import { expect, onTestFinished, test } from 'vitest';
import { RemoteConnections } from '../../src/main/services/servers/connections/remote-connections.ts';
import { openedStore } from '../../test/support/records/opened-store.ts';
import { startTestServer } from '../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../test/support/sign-in-device.ts';

test('a server works through a real engine, tells of its projects, and goes wrong on demand', async () => {
  const server = await startTestServer();
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const { id, status } = await servers.add(server.input);
  expect(status).toBe('connected');

  const project = await server.addProject('Notes', { 'a.md': 'first' });
  const { sdk } = await servers.clients(id, `/var/lib/tarn-verdal/projects/${project}/workspace`);
  expect((await sdk.file.read({ query: { path: 'a.md' } })).data?.content).toBe('first');
  const list = () => servers.directControl(id, '/', 'projects.list');
  expect(await list()).toMatchObject({ projects: [{ projectId: project, name: 'Notes' }] });

  server.cause({ operation: 'projects.remove', what: 'lost' });
  const removed = servers.directControl(id, '/', 'projects.remove', { projectId: project });
  await expect(removed).rejects.toThrow('remote-connection-failed');
  expect(await list()).toEqual({ projects: [], next: null });

  server.cause({ path: '/global/health', changed: health => ({ ...health, version: '1.0.0' }) });
  expect(await servers.connect(id)).toMatchObject({ status: 'incompatible', version: '1.0.0' });
  await server.changePassword();
  expect((await servers.connect(id)).error).toBe('remote-authentication-rejected');
  await server.changeCertificate();
  expect((await servers.connect(id)).error).toBe('remote-certificate-rejected');
  await server.goDown();
  expect((await servers.connect(id)).error).toBe('remote-connection-failed');
});
