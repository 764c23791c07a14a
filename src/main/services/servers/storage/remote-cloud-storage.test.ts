import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { trust } from '../../../../../test/support/servers/trust.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { RemoteCloudService } from '../cloud/remote-cloud-service.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';
import { RemoteCloudStorage } from './remote-cloud-storage.ts';

test('an archive of the cloud arrives whole or not at all, and can be restored or let go', async () => {
  const { region, servers, id, environment } = await stoppedTask({ 'a.md': 'first' });
  const storage = new RemoteCloudStorage(servers);
  const [backup] = await storage.list(id);
  const objectId = backup?.id ?? '';
  expect(backup).toMatchObject({ kind: 'backup', state: 'committed' });

  const folder = temporaryFolder();
  const target = join(folder, 'archive.tar');
  writeFileSync(target, 'earlier');
  const download = () => storage.download(id, objectId, target);
  const path = '/v1/cloud/download/';
  const grant = `/v1/cloud/storage/${objectId}/download`;
  const elsewhere = (url: string) => ({
    path: grant,
    changed: (answer: object) => ({ ...answer, url }),
  });
  const another = (change: object) => ({
    path: '/v1/cloud/storage',
    changed: ([object]: readonly object[]) => [{ ...object, ...change }],
  });
  for (const [fault, code] of [
    [{ path, what: 'damaged' }, 'remote-cloud-storage-download-digest'],
    [{ path, what: 404 }, 'remote-cloud-storage-download-failed'],
    [another({ bytes: (backup?.bytes ?? 0) + 1 }), 'remote-cloud-storage-download-failed'],
    [another({ state: 'uploading' }), 'remote-cloud-storage-unavailable'],
    [elsewhere('https://localhost:1/v1/cloud/download/x'), 'remote-cloud-storage-download-scope'],
    [elsewhere('/v1/cloud/download/../status'), 'remote-cloud-storage-download-scope'],
  ] as const) {
    region.cause(fault);
    await expect(download()).rejects.toThrow(code);
  }
  expect(readFileSync(target, 'utf8')).toBe('earlier');
  expect(readdirSync(folder)).toEqual(['archive.tar']);
  await download();
  expect(execFileSync('tar', ['-xOf', target, './a.md']).toString()).toBe('first');

  await storage.restore(id, objectId, environment, 'request');
  await storage.tombstone(id, objectId);
  expect(await storage.list(id)).toMatchObject([{ state: 'tombstoned' }]);
  servers.disconnect(id);
  await expect(storage.list(id)).rejects.toThrow('remote-cloud-connection-required');
});

/** In a region of the cloud, with what it has kept of the task. */
async function stoppedTask(files: Readonly<Record<string, string>>) {
  const router = await startStandInRouter();
  onTestFinished(() => router[Symbol.asyncDispose]());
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
  const { id } = await cloud.add('north');
  const region = await router.cloud.region();
  const project = await region.addProject('Notes', files);
  const taskMicros = 10_000_000;
  const { ref, taskScopeId } = await servers.quoteCloud(id, project, taskMicros);
  servers.approveCloudQuote(ref);
  const options = { taskScopeId, taskMicros };
  const { id: environment } = await servers.allocate(id, project, 'request', undefined, options);
  const state = async () => (await servers.environment(id, environment)).status;
  await expect.poll(state, { timeout: PATIENCE_MS }).toBe('ready');
  await servers.stopEnvironment(id, environment, 1);
  return { region, servers, id, environment };
}
