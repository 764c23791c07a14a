import { expect, onTestFinished, test } from 'vitest';
import { RemoteCloudService } from '../../src/main/services/servers/cloud/remote-cloud-service.ts';
import { RemoteConnections } from '../../src/main/services/servers/connections/remote-connections.ts';
import { openedStore } from '../../test/support/records/opened-store.ts';
import { trust } from '../../test/support/servers/trust.ts';
import { testVault } from '../../test/support/sign-in-device.ts';
import { startStandInRouter } from './start.ts';

test('the cloud takes work for an agreed price, and lets nobody in whose grant has ended', async () => {
  await using router = await startStandInRouter();
  trust(await router.certificate());
  const { key, user } = router.issueKey();
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const cloud = new RemoteCloudService({
    auth: {
      current: () => ({ kind: 'signed-in', routerUrl: router.secureUrl, user, keyLabel: '' }),
      key: () => key,
    },
    connections: servers,
    readCatalog: () => router.cloud.catalog(),
  });
  const { id, status, isolation } = await cloud.add('north');
  expect([status, isolation]).toEqual(['connected', 'firecracker']);

  const region = await router.cloud.region();
  const project = await region.addProject('Notes', { 'a.md': 'first' });
  const budget = 10_000_000;
  const { ref, taskScopeId, totalMicros } = await servers.quoteCloud(id, project, budget);
  expect(totalMicros).toBe(budget);
  servers.approveCloudQuote(ref);
  const options = { taskScopeId, taskMicros: budget };
  const environment = await servers.allocate(id, project, 'request', undefined, options);
  expect(environment).toMatchObject({ projectId: project, taskScopeId });

  router.cloud.grantMs = -1;
  const { token } = await router.cloud.grant('north');
  const headers = { authorization: `Bearer ${token}` };
  expect((await fetch(`${region.input.address}/v1/environments`, { headers })).status).toBe(401);
});
