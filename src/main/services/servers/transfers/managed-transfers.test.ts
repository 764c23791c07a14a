import { createHash } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { testVault } from '../../../../../test/support/sign-in-device.ts';
import type { TransferManifest } from '../../../../domain/servers/transfer-manifest.ts';
import { OPENCODE_VERSION } from '../../opencode/engine-version.ts';
import { RemoteConnections } from '../connections/remote-connections.ts';

const MIB = 1024 ** 2;
const digestOf = (content: string | Uint8Array) =>
  createHash('sha256').update(content).digest('hex');
const BASE = digestOf('base');
const A = { path: 'a.txt', digest: digestOf('a'), bytes: 1, executable: false };
const B = { path: 'B.txt', digest: digestOf('b'), bytes: 1, executable: false };
const MANIFEST: TransferManifest = { version: 1, files: [B, A] };
/** Of that list as every side reads it. */
const MANIFEST_DIGEST = 'ee5d89d6b4afa25056b19531c6b4d732ab79cb8052a1f7f76470843c6742ff26';

/** A managed server that counts the bytes it gets, by path, and answers what it was told to. */
async function connected() {
  const received = new Map<string, number>();
  const answers = new Map<string, string | number>([
    ['/v1/environments', '[]'],
    ['/v1/transfers', '{"id":"t_1","lasts":60}'],
    ['/v1/transfers/t_1/commit', JSON.stringify({ digest: MANIFEST_DIGEST })],
  ]);
  const health = { protocol: 1, opencodeVersion: OPENCODE_VERSION, isolation: 'bubblewrap' };
  const server = createServer(async (request, response) => {
    const { url = '', headers, method } = request;
    if (url === '/v1/health') return response.end(JSON.stringify({ ...health, ready: true }));
    if (!headers.authorization) return response.writeHead(401).end();
    let bytes = 0;
    for await (const chunk of request) bytes += chunk.length;
    if (method !== 'GET') received.set(`${method} ${url}`, bytes);
    const answer = answers.get(url) ?? '{}';
    if (typeof answer === 'number') return response.writeHead(answer).end();
    return response.end(answer);
  });
  await new Promise<void>(ready => server.listen(0, '127.0.0.1', ready));
  onTestFinished(() => server.close().closeAllConnections());
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const { id } = await servers.add({
    name: 'Big',
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    username: 'ann',
    password: 'password',
    kind: 'supervisor',
  });
  return { id, servers, received, answers };
}

test('a folder reaches the server as its contents and their list', async () => {
  const { id, servers, received } = await connected();
  const remote = servers.transferRemote(id);
  const { id: grant } = await remote.grant('p_1');
  // More than any other request may bring.
  const content = new Uint8Array(33 * MIB);
  await remote.put(grant, A.digest, content);
  const tooLarge = remote.put(grant, A.digest, new Uint8Array(100 * MIB + 1));
  await expect(tooLarge).rejects.toThrow('invalid-transfer-block');
  await expect(remote.put('../t_1', A.digest, content)).rejects.toThrow('invalid-transfer-id');
  expect(await remote.commit(grant, MANIFEST)).toBe(MANIFEST_DIGEST);
  await remote.revoke(grant);
  expect([...received]).toEqual([
    ['POST /v1/transfers', '{"projectId":"p_1"}'.length],
    [`PUT /v1/transfers/t_1/blocks/${A.digest}`, content.length],
    ['POST /v1/transfers/t_1/commit', JSON.stringify(MANIFEST).length],
    ['POST /v1/transfers/t_1/revoke', 0],
  ]);
});

test('a result is read only as the server has listed it', async () => {
  const { id, servers, answers } = await connected();
  const path = '/v1/environments/e_1/result';
  const tell = (result: object) => answers.set(path, JSON.stringify(result));
  const result = { manifest: MANIFEST, digest: MANIFEST_DIGEST, baseDigest: BASE };
  tell({ ...result, manifest: { version: 1, files: [A] } });
  await expect(servers.resultSource(id, 'e_1')).rejects.toThrow('remote-result-manifest-mismatch');
  await expect(servers.resultSource(id, '../e_1')).rejects.toThrow('invalid-result-environment');

  tell(result);
  const { manifest, baseDigest, readBlock } = await servers.resultSource(id, 'e_1');
  expect([manifest, baseDigest]).toEqual([MANIFEST, BASE]);
  answers.set(`${path}/blocks/${A.digest}`, 'a').set(`${path}/blocks/${B.digest}`, 404);
  expect(Buffer.from(await readBlock(A.digest)).toString()).toBe('a');
  await expect(readBlock(B.digest)).rejects.toThrow('remote-result-block-unavailable');
  await expect(readBlock(BASE)).rejects.toThrow('remote-result-block-outside-manifest');
  servers.disconnect(id);
  await expect(readBlock(A.digest)).rejects.toThrow('remote-server-disconnected');
});
