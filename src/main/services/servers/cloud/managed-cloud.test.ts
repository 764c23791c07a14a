import { json } from 'node:stream/consumers';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { expect, onTestFinished, test, vi } from 'vitest';
import { keptCertificate } from '../../../../../stand-ins/certificate.ts';
import { killInTheMidst } from '../../../../../test/support/killed-process.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { AuthState } from '../../../../domain/account/auth-state.ts';
import { ROUTER_KEY_PREFIX } from '../../../../shared/build-settings.ts';
import type { Vault } from '../../account/vault.ts';
import { Store } from '../../store/store.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';
import { listen, PROJECT, startRegion } from './fixtures/test-region.ts';
import { RemoteCloudService } from './remote-cloud-service.ts';

const KEY = `${ROUTER_KEY_PREFIX}_${'k'.repeat(32)}`;
const GRANT_MS = 70_000;

/** A router that gives grants for one region, and an application that knows of both. */
async function openedCloud() {
  const certificate = await keptCertificate(temporaryFolder(), 'localhost');
  const trusted = getCACertificates();
  setDefaultCACertificates([...trusted, certificate.cert]);
  onTestFinished(() => setDefaultCACertificates(trusted));
  const region = await startRegion(certificate);
  const asked: unknown[] = [];
  const changed: Record<string, unknown> = {};
  const routerUrl = await listen(certificate, async (request, response) => {
    asked.push([request.url, request.headers.authorization, await json(request)]);
    const token = `grant-of-the-cloud-${asked.length}`;
    const expiresAt = Date.now() + GRANT_MS;
    region.grants.set(token, expiresAt);
    const grant = { token, expiresAt, region: 'north', endpoint: region.url, ...changed };
    response.end(JSON.stringify(grant));
  });
  const user = { name: 'Ann', email: 'ann@example.org' };
  const account = { key: KEY, state: { kind: 'signed-in', routerUrl, user } as AuthState };
  const catalog = {
    version: 1,
    qualified: true,
    regions: [{ id: 'north', name: 'North', endpoint: `${region.url}/` }],
  };
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const service = new RemoteCloudService({
    auth: { current: () => account.state, key: () => account.key },
    connections: servers,
    readCatalog: async () => catalog,
  });
  return { region, asked, changed, account, catalog, servers, service };
}

test('a region stays connected by grants that are renewed, and never sees the key of the account', async () => {
  // The clock moves only by hand: a slow machine changes nothing.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { region, asked, account, servers, service } = await openedCloud();
  const added = await service.add('north');
  expect(added).toMatchObject({ name: 'Tarn Cloud · North', kind: 'cloud', status: 'connected' });
  const { id } = added;
  const connectedWith = async (grants: number) => {
    const seen = () => [asked.length, servers.get(id).status, region.authorizations.size];
    await expect.poll(seen, { timeout: PATIENCE_MS }).toEqual([grants, 'connected', grants]);
    expect(await servers.environments(id)).toEqual([]);
  };
  for (const grants of [1, 2, 3]) {
    await connectedWith(grants);
    await vi.advanceTimersByTimeAsync(GRANT_MS - 59_000);
  }
  await connectedWith(4);
  const request = { audience: 'tarn-cloud-control', region: 'north' };
  expect(asked[3]).toEqual(['/v1/cloud/control-token', `Bearer ${KEY}`, request]);
  expect([...region.authorizations]).toEqual([...region.grants.keys()]);

  account.key = `${KEY}2`;
  await vi.advanceTimersByTimeAsync(GRANT_MS);
  await expect.poll(() => servers.get(id).status, { timeout: PATIENCE_MS }).toBe('error');
  expect(asked).toHaveLength(4);
});

test.each<[string, Record<string, unknown>]>([
  ['another region', { region: 'south' }],
  ['another address', { endpoint: 'https://elsewhere.example' }],
  ['the key of the account', { token: KEY }],
  ['a grant that lasts too long', { expiresAt: Date.now() + 60 * 60_000 }],
])('takes no grant that names %s', async (_, difference) => {
  const { region, changed, servers, service } = await openedCloud();
  Object.assign(changed, difference);
  await expect(service.add('north')).rejects.toThrow('remote-cloud-grant-scope-mismatch');
  expect([servers.list(), region.authorizations.size]).toEqual([[], 0]);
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
  const certificate = await keptCertificate(temporaryFolder(), 'localhost');
  const region = await startRegion(certificate);
  const expiresAt = Date.now() + 10 * 60_000;
  region.grants.set('grant-of-the-cloud', expiresAt);
  const asked = Promise.withResolvers<void>();
  region.instead = () => asked.resolve();
  const folder = temporaryFolder();
  const server = {
    name: 'North',
    address: region.url,
    username: 'cloud',
    password: 'grant-of-the-cloud',
    kind: 'cloud',
    caPem: certificate.cert,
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
    const { ref, taskScopeId } = await servers.quoteCloud(id, '${PROJECT}', 100);
    servers.approveCloudQuote(ref);
    console.log(taskScopeId);
    await servers.allocate(id, '${PROJECT}', 'chat_1', undefined, { taskScopeId, taskMicros: 100 });`,
    () => asked.promise,
  );

  region.instead = undefined;
  const store = new Store(folder);
  const servers = new RemoteConnections(store, vault);
  onTestFinished(() => {
    servers.close();
    store.close();
  });
  await servers.restore();
  const [{ id = '' } = {}] = servers.list();
  const budget = { taskScopeId: output.trim(), taskMicros: 100 };
  const environment = await servers.allocate(id, PROJECT, 'chat_1', undefined, budget);
  const [first, ...repeats] = region.allocations;
  expect(first).toMatchObject({ quoteId: 'quote-1', cloudBudget: { taskMicros: 100 } });
  expect([repeats, region.quotes.length]).toEqual([[first], 1]);
  expect([...region.environments.values()]).toEqual([environment]);
  const second = servers.allocate(id, PROJECT, 'chat_2', undefined, budget);
  await expect(second).rejects.toThrow('remote-cloud-task-scope-already-used');
});
