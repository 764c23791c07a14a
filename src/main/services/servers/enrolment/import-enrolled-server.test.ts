import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { fingerprintOf, renewCertificate } from '../../../../../stand-ins/certificate.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';
import { AccountBindings } from './account-bindings.ts';
import { importEnrolledServer } from './import-enrolled-server.ts';

const HOST = 'server.example.org';
const ROUTER = 'https://router.example.org';
const USER = { name: 'Anna', email: 'anna@example.org' };
const REFERENCE = {
  identity: `${ROUTER}:${USER.email}`,
  serverId: '6f1d3c52-9d0e-4c8f-8a35-0f5f4f7a1b11',
};

/** An enrolled server whose every answer is up to the test. */
async function enrolledServer(onConnect: (socket: Socket) => void) {
  const listener = createServer(socket => onConnect(socket.on('error', () => {})));
  await once(listener.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void listener.close());
  const { port } = listener.address() as AddressInfo;
  const { store } = openedStore();
  const connections = new RemoteConnections(store, testVault(), () => port);
  onTestFinished(() => connections.close());
  const bindings = new AccountBindings(store);
  const { cert } = await renewCertificate(temporaryFolder(), HOST);
  const credential = {
    id: REFERENCE.serverId,
    name: 'Server',
    address: `https://${HOST}`,
    certificateSha256: fingerprintOf({ cert }),
    certificatePem: cert,
    keyId: REFERENCE.serverId,
    ready: true,
    password: 'p'.repeat(32),
    tarnKey: 'never sent',
    routerUrl: ROUTER,
    user: USER,
  } as const;
  const unreachable = async () => {
    throw new Error('remote-router-config-unconfirmed');
  };
  const run = (password: string = credential.password) =>
    importEnrolledServer({ ...credential, password }, () => true, {
      connections,
      link: { adoptEnrolled: unreachable },
      bindings,
      identity: () => REFERENCE.identity,
      forgetRecovery() {},
    });
  return { connections, bindings, run };
}

test('a server that the user removes while it is being added stays away', async () => {
  const connected = Promise.withResolvers<void>();
  const { connections, bindings, run } = await enrolledServer(() => connected.resolve());
  const importing = run();
  await connected.promise;
  for (const { id } of connections.list()) connections.remove(id);
  await expect(importing).rejects.toThrow('remote-enrollment-import-cancelled');
  expect(bindings.get(REFERENCE)).toMatchObject({ ignored: true });
});

test('a server that is down when it is added is tried again', async () => {
  let attempts = 0;
  const { connections, run } = await enrolledServer(socket => {
    attempts += 1;
    socket.destroy();
  });
  await expect(run()).rejects.toThrow('remote-router-config-unconfirmed');
  expect(connections.list()).toMatchObject([{ error: 'remote-connection-failed' }]);
  const before = attempts;
  await expect.poll(() => attempts, { timeout: PATIENCE_MS }).toBeGreaterThan(before);
});

test('a server whose new password was being saved when all ended is linked again later', async () => {
  const asked = Promise.withResolvers<void>();
  let isSilent = false;
  const { connections, bindings, run } = await enrolledServer(socket => {
    if (isSilent) asked.resolve();
    else socket.destroy();
  });
  await expect(run()).rejects.toThrow();
  const [{ id: connectionId = '' } = {}] = connections.list();
  bindings.set(REFERENCE, { connectionId, fingerprint: '', ready: true });
  isSilent = true;
  const importing = run('n'.repeat(32));
  await asked.promise;
  expect(bindings.get(REFERENCE)?.ready).toBe(false);
  connections.close();
  await importing.catch(() => {});
});
