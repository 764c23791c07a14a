import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import type { Core } from '../core.ts';
import { createCore } from '../create-core.ts';

test('a server of the account comes by itself, heals by itself, and stays away once removed', async () => {
  let scans = 0;
  await using router = await startStandInRouter({
    folder: temporaryFolder(),
    onRequest({ method, path }) {
      if (method === 'GET' && path === '/app/v1/servers') scans += 1;
    },
  });
  trust(await router.certificate());
  const { serverId, server } = await router.enrolServer();
  const { platform } = testPlatform({
    openExternal: async page => void (await router.authorize(page)),
  });
  const serversOf = async (core: Core) =>
    (await core.dispatch('remote.list', [])) as readonly RemoteConnectionInfo[];
  const working = { status: 'connected', router: { status: 'linked', error: null } };

  const first = await createCore(platform);
  first.onLoaded();
  await first.dispatch('auth.signIn', [router.secureUrl]);
  const patience = { timeout: PATIENCE_MS };
  await expect.poll(() => serversOf(first), patience).toMatchObject([working]);
  const [{ id = '' } = {}] = await serversOf(first);
  await server.changePassword();
  const refused = { status: 'error', error: 'remote-authentication-rejected' };
  expect(await first.dispatch('remote.connect', [id])).toMatchObject(refused);
  await expect.poll(() => serversOf(first), patience).toMatchObject([working]);
  await first.dispatch('remote.remove', [id]);
  await first.shutdown();

  scans = 0;
  const second = await createCore(platform);
  second.onLoaded();
  await expect.poll(() => scans, patience).toBeGreaterThan(1);
  expect(await serversOf(second)).toEqual([]);
  expect(await second.dispatch('remote.importAccountServer', [serverId])).toMatchObject({
    id,
    ...working,
  });
  expect(await second.dispatch('remote.removeAccountServer', [serverId])).toBe(true);
  expect(await serversOf(second)).toEqual([]);
  expect(await second.dispatch('remote.accountServers', [])).toEqual([]);
  await second.shutdown();
});

function trust(certificate: string): void {
  const before = getCACertificates();
  setDefaultCACertificates([...before, certificate]);
  onTestFinished(() => setDefaultCACertificates(before));
}
