import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { STAND_IN_MODELS } from '../../../../../stand-ins/router/models.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { startEngineServer } from '../../../../../test/support/servers/engine-server.ts';
import { SignInDevice, testVault } from '../../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { RouterClient } from '../../router/router-client.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';
import { RemoteTarnLink } from './remote-tarn-link.ts';

const PASSWORD = 'a long password';

async function serverToLink() {
  /** With which each answer of a model was asked for. */
  const keys: unknown[] = [];
  const router = await startStandInRouter({
    script: () => [{ say: 'Done.' }],
    onRequest({ path, headers }) {
      if (path === '/v1/chat/completions') keys.push(headers.authorization);
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { auth } = new SignInDevice(router);
  await auth.signIn(router.url);
  const engine = await startEngineServer(PASSWORD);
  const browser = { open: async (page: string): Promise<unknown> => router.authorize(page) };
  const connections = new RemoteConnections(openedStore().store, testVault());
  const link = new RemoteTarnLink({
    folder: temporaryFolder(),
    vault: testVault(),
    openExternal: async page => void (await browser.open(page)),
    clientFor: baseUrl => new RouterClient({ baseUrl }),
    auth,
    connections,
    version: '1.2.3',
  });
  connections.setRouterLink(link);
  onTestFinished(() => connections.close());
  const { id, status } = await connections.add({
    name: 'Engine',
    address: `http://127.0.0.1:${engine.port}`,
    username: 'opencode',
    password: PASSWORD,
    kind: 'opencode',
  });
  expect(status).toBe('connected');
  const directory = join(engine.folder, 'work');
  mkdirSync(directory);
  const { v2 } = await connections.clients(id, directory);
  return {
    router,
    browser,
    auth,
    connections,
    link,
    id,
    v2,
    configFolder: join(engine.folder, '.config/opencode'),
    /** Lets the agent of the server answer, and gives the key with which it asked. */
    async turn() {
      const session = await v2.session.create({});
      const sessionID = session.data?.id ?? '';
      const parts = [{ type: 'text', text: 'Hello' } as const];
      const { data } = await v2.session.prompt({ sessionID, parts });
      expect(data?.parts).toContainEqual(expect.objectContaining({ text: 'Done.' }));
      return keys.at(-1);
    },
  };
}

test('a server always asks the router with its own newest key', async () => {
  const { link, id, auth, turn } = await serverToLink();
  expect(await link.linkRouter(id)).toMatchObject({ status: 'linked', error: null });
  const first = await turn();
  expect(first).toMatch(/^Bearer tv_/);
  expect(first).not.toContain(auth.key());
  expect(await link.unlinkRouter(id)).toMatchObject({ status: 'unlinked' });
  expect(await link.linkRouter(id)).toMatchObject({ status: 'linked' });
  const second = await turn();
  expect(second).toMatch(/^Bearer tv_/);
  expect(second).not.toBe(first);
});

test('a server that never got its new key does not count as linked', async () => {
  const { link, id, router, turn } = await serverToLink();
  await link.linkRouter(id);
  const first = await turn();
  await link.unlinkRouter(id);
  router.setModels([]);
  await expect(link.linkRouter(id)).rejects.toThrow('remote-router-no-models');
  router.setModels(STAND_IN_MODELS);
  await expect(link.restoreRouter(id)).rejects.toThrow('remote-router-config-overridden');
  expect(await link.refreshRouter(id)).toMatchObject({ status: 'linked' });
  expect(await turn()).not.toBe(first);
});

test('a server is linked only for the account of this computer, and the user can say no', async () => {
  const { link, id, browser, router, connections } = await serverToLink();
  const authorize = browser.open;
  const opened = Promise.withResolvers<void>();
  browser.open = async () => opened.resolve();
  const asking = link.linkRouter(id);
  await opened.promise;
  expect(connections.get(id).router?.status).toBe('authorizing');
  expect(await link.cancelLinkRouter(id)).toMatchObject({ status: 'unlinked', error: null });
  await expect(asking).rejects.toThrow('remote-router-operation-interrupted');
  expect(connections.get(id).router?.status).toBe('unlinked');

  const user = { name: 'Boris', email: 'boris@example.org' };
  browser.open = page => router.authorize(page, { user });
  await expect(link.linkRouter(id)).rejects.toThrow('remote-router-account-mismatch');
  expect(await link.routerState(id)).toMatchObject({ status: 'error', user: null });

  browser.open = authorize;
  await link.linkRouter(id);
  expect(() => connections.remove(id)).toThrow('remote-router-unlink-required');
  await link.detachConnection(id);
  connections.remove(id);
});

test('the engine of a server gets what is new, keeps its secrets and is never interrupted', async () => {
  const { link, id, v2, router, turn, configFolder } = await serverToLink();
  const tools = { type: 'remote', url: 'https://tools.example.org', enabled: false };
  const headers = { Authorization: 'Bearer {env:HOME}' };
  mkdirSync(configFolder, { recursive: true });
  const config = JSON.stringify({ mcp: { tools: { ...tools, headers } } });
  writeFileSync(join(configFolder, 'opencode.json'), config);
  await link.linkRouter(id);

  const options = { apiKey: 'of somebody else' };
  await v2.global.config.update({ config: { provider: { tarn: { options } } } });
  await expect(link.restoreRouter(id)).rejects.toThrow('remote-router-config-overridden');
  expect(await link.refreshRouter(id)).toMatchObject({ status: 'linked' });

  const asked = Promise.withResolvers<void>();
  const released = Promise.withResolvers<void>();
  router.setScript(async ({ tools: offered }) => {
    if (offered.length === 0) return [{ say: 'Title' }];
    asked.resolve();
    await released.promise;
    return [{ say: 'Done.' }];
  });
  const running = turn();
  await asked.promise;
  // Nothing has changed, so nothing needs to wait.
  expect(await link.refreshRouter(id)).toMatchObject({ status: 'linked' });
  const fewer = STAND_IN_MODELS.slice(0, 2);
  router.setModels(fewer.map(model => ({ ...model, reasoning_efforts: ['low'] })));
  await expect(link.refreshRouter(id)).rejects.toThrow('remote-router-server-busy');
  await expect(link.restoreRouter(id)).rejects.toThrow('remote-router-server-busy');
  released.resolve();
  await running;
  expect(await link.refreshRouter(id)).toMatchObject({ status: 'linked', error: null });

  const written = readdirSync(configFolder)
    .filter(name => /\.jsonc?$/.test(name))
    .map(name => readFileSync(join(configFolder, name), 'utf8'));
  expect(written.join()).toContain('Bearer {env:HOME}');
  expect(written.join()).not.toContain('Bearer /');
});
