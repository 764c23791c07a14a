import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { killInTheMidst } from '../../../../../test/support/killed-process.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { RemoteEnvironment } from '../../../../domain/servers/environments.ts';
import type { RemoteConnectionInput } from '../../../../domain/servers/remote-connections.ts';
import type { Vault } from '../../account/vault.ts';
import { OPENCODE_VERSION } from '../../opencode/engine-version.ts';
import { Store } from '../../store/store.ts';
import { RemoteConnections } from './remote-connections.ts';

type Answer = (request: IncomingMessage, response: ServerResponse) => void;
const DIGEST = 'a'.repeat(64);

/** Keeps the environments that it is asked for, one for each request. */
class Supervisor {
  readonly environments = new Map<unknown, RemoteEnvironment>();
  readonly requests: unknown[] = [];
  health: Answer = (_, response) => {
    const isolation = 'bubblewrap';
    response.end(
      JSON.stringify({ protocol: 1, opencodeVersion: OPENCODE_VERSION, isolation, ready: true }),
    );
  };
  /** What comes instead of the answer to a request for an environment. */
  afterAllocation: ((response: ServerResponse) => void) | undefined;
  port = 0;
  readonly #server = createServer((request, response) => this.#answer(request, response));

  async listen(port = 0): Promise<this> {
    await new Promise<void>(ready => this.#server.listen(port, '127.0.0.1', ready));
    this.port = (this.#server.address() as AddressInfo).port;
    onTestFinished(() => this.#server.close().closeAllConnections());
    return this;
  }

  get input(): RemoteConnectionInput {
    const address = `http://127.0.0.1:${this.port}`;
    return { name: 'Big', address, username: 'ann', password: 'password', kind: 'supervisor' };
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { url = '', method, headers } = request;
    if (url === '/v1/health') return this.health(request, response);
    if (!headers.authorization) return void response.writeHead(401).end();
    if (url === '/v1/projects') {
      const project = { id: 'p_1', directory: '/workspace', name: 'Site', inputDigest: DIGEST };
      return void response.end(JSON.stringify([project]));
    }
    const known = [...this.environments.values()];
    const one = known.find(({ id }) => url.startsWith(`/v1/environments/${id}`));
    if (one && method === 'GET') return void response.end(JSON.stringify(one));
    if (one) return void response.end(JSON.stringify({ ...one, status: 'stopped' }));
    if (method === 'GET') return void response.end(JSON.stringify(known));
    const asked = (await json(request)) as { requestId: string };
    this.requests.push(asked);
    const environment = this.environments.get(asked.requestId) ?? {
      id: `e_${this.environments.size}`,
      projectId: 'p_1',
      generation: 1,
      status: 'ready',
      isolation: 'bubblewrap',
      endpointPath: null,
      directory: '/workspace',
      reason: null,
      inputDigest: DIGEST,
    };
    this.environments.set(asked.requestId, environment);
    if (this.afterAllocation) this.afterAllocation(response);
    else response.end(JSON.stringify(environment));
  }
}

/** Another process can open it too. */
const vault: Vault = {
  isAvailable: async () => true,
  encrypt: async text => Buffer.from(text).reverse(),
  decrypt: async sealed => Buffer.from(sealed).reverse().toString(),
};

async function connected() {
  const supervisor = await new Supervisor().listen();
  const servers = new RemoteConnections(openedStore().store, vault);
  onTestFinished(() => servers.close());
  const { id, status } = await servers.add(supervisor.input);
  expect(status).toBe('connected');
  return { supervisor, servers, id };
}

test('killed before the answer came, a repeat asks for the same environment', async () => {
  const supervisor = await new Supervisor().listen();
  const asked = Promise.withResolvers<void>();
  supervisor.afterAllocation = () => asked.resolve();
  const folder = temporaryFolder();
  const modules = ['../../store/store.ts', './remote-connections.ts'].map(module =>
    JSON.stringify(new URL(module, import.meta.url)),
  );
  await killInTheMidst(
    `import { Store } from ${modules[0]};
    import { RemoteConnections } from ${modules[1]};
    const vault = {
      isAvailable: async () => true,
      encrypt: async text => Buffer.from(text).reverse(),
      decrypt: async sealed => Buffer.from(sealed).reverse().toString(),
    };
    const servers = new RemoteConnections(new Store(${JSON.stringify(folder)}), vault);
    const { id } = await servers.add(${JSON.stringify(supervisor.input)});
    console.log(id);
    await servers.allocate(id, 'p_1', 'chat_1');`,
    () => asked.promise,
  );

  supervisor.afterAllocation = undefined;
  const store = new Store(folder);
  onTestFinished(() => store.close());
  const servers = new RemoteConnections(store, vault);
  onTestFinished(() => servers.close());
  await servers.restore();
  const [{ id = '' } = {}] = servers.list();
  const other = servers.allocate(id, 'p_1', 'chat_1', 'e_0', undefined, 'fork');
  await expect(other).rejects.toThrow('remote-allocation-request-conflict');
  expect(await servers.allocate(id, 'p_1', 'chat_1')).toMatchObject({ id: 'e_0' });
  const [first, ...repeats] = supervisor.requests;
  expect(first).toEqual({ requestId: 'chat_1', projectId: 'p_1', inputDigest: DIGEST });
  expect([repeats, supervisor.environments.size]).toEqual([[first], 1]);
  servers.remove(id);
  expect(store.getSetting('remoteAllocationRequests', null)).toEqual({});
});

test('who asks at the same time shares one environment, and only a stopped one is continued', async () => {
  const { supervisor, servers, id } = await connected();
  const [one, other] = [servers.allocate(id, 'p_1', 'a'), servers.allocate(id, 'p_1', 'a')];
  const conflict = servers.allocate(id, 'p_2', 'a');
  await expect(conflict).rejects.toThrow('remote-allocation-request-conflict');
  const environment = await one;
  expect([await other, supervisor.requests.length]).toEqual([environment, 1]);
  const running = servers.allocate(id, 'p_1', 'b', environment.id);
  await expect(running).rejects.toThrow('remote-source-checkpoint-required');
  const missing = servers.allocate(id, 'p_2', 'c');
  await expect(missing).rejects.toThrow('remote-published-project-required');
  await servers.stopEnvironment(id, environment.id, 1);
  for (const _ of ['first', 'again']) await servers.allocate(id, 'p_1', 'd', environment.id);
  const [first, again] = supervisor.requests.slice(1).map(request => JSON.stringify(request));
  expect(again).toBe(first);
});

test('what reaches a generation of an environment ends with it', async () => {
  const { servers, id } = await connected();
  const { id: environment } = await servers.allocate(id, 'p_1', 'a');
  const clients = () => servers.clients(id, '/workspace', environment, 1);
  const { fetch, baseUrl } = await clients();
  expect(baseUrl).toMatch(/\/v1\/environments\/e_0\/opencode$/);
  expect((await servers.clients(id, '/workspace/a', environment, 1)).fetch).toBe(fetch);
  await servers.stopEnvironment(id, environment, 1);
  await expect(fetch(baseUrl)).rejects.toThrow('remote-transport-closed');
  await expect(clients()).rejects.toThrow('remote-environment-scope-retired');
  // An answer that comes late doesn't bring it back.
  expect(await servers.environment(id, environment)).toMatchObject({ status: 'stopped' });
  const unconfirmed = servers.clients(id, '/workspace', environment);
  await expect(unconfirmed).rejects.toThrow('remote-confirmed-generation-required');
});

test('a server that was away is connected once it is there, and stays off when the user says so', async () => {
  const supervisor = await new Supervisor().listen();
  const { port, input } = supervisor;
  supervisor.health = (_, response) => void response.destroy();
  const { store } = openedStore();
  const servers = new RemoteConnections(store, vault);
  onTestFinished(() => servers.close());
  const { id, error } = await servers.add(input);
  expect([port > 0, error]).toEqual([true, 'remote-connection-failed']);
  await servers.restore();
  supervisor.health = new Supervisor().health;
  const status = () => servers.get(id).status;
  await expect.poll(status, { timeout: PATIENCE_MS }).toBe('connected');

  const reached = Promise.withResolvers<() => void>();
  supervisor.health = (request, response) =>
    reached.resolve(() => new Supervisor().health(request, response));
  const attempt = servers.connect(id);
  const answer = await reached.promise;
  servers.disconnectByUser(id);
  answer();
  expect(await attempt).toMatchObject({ status: 'disconnected', error: null });
  servers.close();
  const later = new RemoteConnections(store, vault);
  onTestFinished(() => later.close());
  await later.restore();
  expect(later.get(id).status).toBe('disconnected');
});

test.each<[string, string, boolean]>([
  ['GET', '/v1/jobs/j1', true],
  ['POST', '/v1/jobs/j1/run', true],
  ['GET', '/v1/environments/e1/outbox?sessionId=s1', true],
  ['PATCH', '/v1/environments/e1/outbox/m1?undo=1', true],
  ['PATCH', '/v1/environments/e1/outbox/control?undo=1', false],
  ['POST', '/v1/environments/e1/outbox/m1?undo=1', false],
  ['POST', '/v1/environments/e1/stop', false],
  ['GET', '/v1/jobs?limit=5', false],
  ['PUT', '/v1/jobs/j1', false],
  ['GET', '//other.test/v1/jobs', false],
  ['GET', '/v1/environments/../jobs', false],
  ['GET', 'https://other.test/v1/jobs', false],
])('%s %s', async (method, route, isOpen) => {
  const servers = new RemoteConnections(openedStore().store, vault);
  onTestFinished(() => servers.close());
  const call = servers.requestControl('none', route, { method });
  await expect(call).rejects.toThrow(
    isOpen ? 'unknown-remote-connection' : 'remote-control-route-refused',
  );
});
