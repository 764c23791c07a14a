import { hash } from 'node:crypto';
import { expect, onTestFinished, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { startTestServer } from '../../../../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';

const MIB = 1024 ** 2;
/** Together the digests of servers and ours differ where they sort these by their code. */
const CONTENTS = {
  'B.txt': Buffer.from('b'),
  'a.txt': Buffer.from('a'),
  // More than any other request may bring.
  'large.bin': Buffer.alloc(33 * MIB, 'large'),
};

const digestOf = (content: Uint8Array) => hash('sha256', content);
const files = Object.entries(CONTENTS).map(([path, content]) => ({
  path,
  digest: digestOf(content),
  bytes: content.length,
  executable: false,
}));
const [B = '', A = ''] = files.map(({ digest }) => digest);

test('a folder goes to a managed server, and its result comes back as the server has listed it', async () => {
  const server = await startTestServer({ kind: 'supervisor' });
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const { id } = await servers.add(server.input);
  const remote = servers.transferRemote(id);
  const { id: grant } = await remote.grant('site');
  for (const content of Object.values(CONTENTS)) {
    await remote.put(grant, digestOf(content), content);
  }
  const tooLarge = remote.put(grant, B, new Uint8Array(100 * MIB + 1));
  await expect(tooLarge).rejects.toThrow('invalid-transfer-block');
  await expect(remote.revoke('../site')).rejects.toThrow('invalid-transfer-id');
  const published = await remote.commit(grant, { version: 1, files });

  const { id: environment } = await servers.allocate(id, 'site', 'request');
  const state = async () => (await servers.environment(id, environment)).status;
  await expect.poll(state, { timeout: PATIENCE_MS }).toBe('ready');
  const path = `/v1/environments/${environment}/result`;
  server.cause({ path, changed: result => ({ ...result, digest: published.replace(/./g, 'f') }) });
  const mismatch = servers.resultSource(id, environment);
  await expect(mismatch).rejects.toThrow('remote-result-manifest-mismatch');
  const { manifest, baseDigest, readBlock } = await servers.resultSource(id, environment);
  expect(new Set(manifest.files)).toEqual(new Set(files));
  expect(baseDigest).toBe(published);

  expect(Buffer.from(await readBlock(A)).toString()).toBe('a');
  await expect(readBlock(published)).rejects.toThrow('remote-result-block-outside-manifest');
  server.cause({ path: `${path}/blocks`, what: 404 });
  await expect(readBlock(A)).rejects.toThrow('remote-result-block-unavailable');
  servers.disconnect(id);
  await expect(readBlock(A)).rejects.toThrow('remote-server-disconnected');
});
