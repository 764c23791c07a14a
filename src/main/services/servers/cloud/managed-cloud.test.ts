import { expect, onTestFinished, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { killInTheMidst } from '../../../../../test/support/killed-process.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { trust } from '../../../../../test/support/servers/trust.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { Vault } from '../../account/vault.ts';
import { Store } from '../../store/store.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';
import { RemoteCloudService } from './remote-cloud-service.ts';

const GRANT_MS = 70_000;

/** A region behind its router, and an application that knows of both. */
async function openedCloud() {
  const granted: string[] = [];
  const router = await startStandInRouter({
    onRequest: ({ path }) => {
      if (path === '/v1/cloud/control-token') granted.push(path);
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  trust(await router.certificate());
  router.cloud.grantMs = GRANT_MS;
  const region = await router.cloud.region();
  const shown = new Set<string>();
  region.onRequest(({ headers }) => {
    if (headers.authorization) shown.add(headers.authorization);
  });
  const { key, user } = router.issueKey();
  const account = { key };
  const catalog = await router.cloud.catalog();
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const routerUrl = router.secureUrl;
  const service = new RemoteCloudService({
    auth: {
      current: () => ({ kind: 'signed-in', routerUrl, user, keyLabel: '' }),
      key: () => account.key,
    },
    connections: servers,
    readCatalog: async () => catalog,
  });
  return { router, granted, shown, account, catalog, servers, service };
}

test('a region stays connected by grants that are renewed, and never sees the key of the account', async () => {
  // The clock moves only by hand: a slow machine changes nothing.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { granted, shown, account, servers, service } = await openedCloud();
  const added = await service.add('north');
  expect(added).toMatchObject({ name: 'Tarn Cloud · North', kind: 'cloud', status: 'connected' });
  const { id } = added;
  for (const grants of [1, 2, 3, 4]) {
    const seen = () => [granted.length, servers.get(id).status, shown.size];
    await expect.poll(seen, { timeout: PATIENCE_MS }).toEqual([grants, 'connected', grants]);
    expect(await servers.environments(id)).toEqual([]);
    if (grants < 4) await vi.advanceTimersByTimeAsync(GRANT_MS - 59_000);
  }
  expect([...shown].join()).not.toContain(account.key);

  account.key = `${account.key}2`;
  await vi.advanceTimersByTimeAsync(GRANT_MS);
  await expect.poll(() => servers.get(id).status, { timeout: PATIENCE_MS }).toBe('error');
  expect(granted).toHaveLength(4);
});

test.each<[string, (key: string) => object]>([
  ['another region', () => ({ region: 'south' })],
  ['another address', () => ({ endpoint: 'https://elsewhere.example' })],
  ['the key of the account', token => ({ token })],
  ['too long a time', () => ({ expiresAt: Date.now() + 60 * 60_000 })],
])('takes no grant that names %s', async (_, difference) => {
  const { router, shown, account, servers, service } = await openedCloud();
  const grant = await router.cloud.grant('north');
  vi.spyOn(router.cloud, 'grant').mockResolvedValue({ ...grant, ...difference(account.key) });
  await expect(service.add('north')).rejects.toThrow('remote-cloud-grant-scope-mismatch');
  expect([servers.list(), shown.size]).toEqual([[], 0]);
});

test('a region is offered only by a whole and qualified catalogue', async () => {
  const { catalog, service } = await openedCloud();
  expect(await service.regions()).toHaveLength(1);
  catalog.regions.push({ id: 'south', name: 'South', endpoint: 'http://south.example' });
  expect(await service.regions()).toEqual([]);
  catalog.regions.pop();
  catalog.qualified = false;
  await expect(service.add('north')).rejects.toThrow('remote-cloud-not-qualified');
});

/** Another process can open it too. */
const vault: Vault = {
  isAvailable: async () => true,
  encrypt: async text => Buffer.from(text).reverse(),
  decrypt: async sealed => Buffer.from(sealed).reverse().toString(),
};

test('killed after it asked for an environment, a task asks for the same one at the same price', async () => {
  const { router } = await openedCloud();
  router.cloud.grantMs = 10 * 60_000;
  const region = await router.cloud.region();
  const project = await region.addProject('Notes');
  const { token, expiresAt } = await router.cloud.grant('north');
  const asked = Promise.withResolvers<void>();
  const sent: string[] = [];
  region.onRequest(({ method, url, body }) => {
    if (method !== 'POST') return;
    sent.push(`${url.pathname} ${body}`);
    if (url.pathname === '/v1/environments') asked.resolve();
  });
  const folder = temporaryFolder();
  const server = {
    name: 'North',
    address: region.input.address,
    username: 'cloud',
    password: token,
    kind: 'cloud',
    caPem: await router.certificate(),
  };
  const scope = {
    region: 'north',
    issuer: 'https://router.example',
    deviceFingerprint: 'a'.repeat(64),
  };
  const module = (path: string) => JSON.stringify(new URL(path, import.meta.url));
  const output = await killInTheMidst(
    `import { Store } from ${module('../../store/store.ts')};
    import { RemoteConnections } from ${module('../connections/remote-connections.ts')};
    const vault = {
      isAvailable: async () => true,
      encrypt: async text => Buffer.from(text).reverse(),
      decrypt: async sealed => Buffer.from(sealed).reverse().toString(),
    };
    const servers = new RemoteConnections(new Store(${JSON.stringify(folder)}), vault);
    const [server, scope] = ${JSON.stringify([server, scope])};
    const { id } = await servers.addScopedCloud(server, scope, ${expiresAt});
    const { ref, taskScopeId } = await servers.quoteCloud(id, '${project}', 10_000_000);
    servers.approveCloudQuote(ref);
    console.log(taskScopeId);
    await servers.allocate(id, '${project}', 'chat_1', undefined, { taskScopeId, taskMicros: 10_000_000 });`,
    () => asked.promise,
  );

  const store = new Store(folder);
  const servers = new RemoteConnections(store, vault);
  onTestFinished(() => {
    servers.close();
    store.close();
  });
  await servers.restore();
  const [{ id = '' } = {}] = servers.list();
  const budget = { taskScopeId: output.trim(), taskMicros: 10_000_000 };
  const environment = await servers.allocate(id, project, 'chat_1', undefined, budget);
  const [quote = '', first, ...repeats] = sent;
  expect(quote).toMatch(/^\/v1\/cloud\/quote /);
  expect(repeats).toEqual([first]);
  expect(await servers.environments(id)).toMatchObject([{ id: environment.id }]);
  const second = () => servers.allocate(id, project, 'chat_2', undefined, budget);
  await expect(second()).rejects.toThrow('remote-cloud-task-scope-already-used');
  // Its environment has ended before a chat was bound to it.
  servers.abandonAllocation(id, 'chat_1');
  expect((await second()).taskScopeId).toBe(budget.taskScopeId);
});
