import { expect, onTestFinished, test } from 'vitest';
import { RemoteConnections } from '../../../src/main/services/servers/connections/remote-connections.ts';
import { PATIENCE_MS } from '../../../test/support/patience.ts';
import { openedStore } from '../../../test/support/records/opened-store.ts';
import { startTestServer } from '../../../test/support/servers/stand-in-server.ts';
import { testVault } from '../../../test/support/sign-in-device.ts';
import { taskScript } from '../../router/script.ts';
import { startStandInRouter } from '../../router/start.ts';
import { manifestDigest, sha256 } from '../manifest.ts';

test('a task has an engine of its own, which writes into the folder that is the result', async () => {
  await using router = await startStandInRouter({
    script: taskScript([
      [{ call: 'write', with: { filePath: 'b.md', content: 'second' } }],
      [{ say: 'Done' }],
    ]),
  });
  const { key } = router.issueKey();
  const server = await startTestServer({ kind: 'supervisor', router: { url: router.url, key } });
  const servers = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => servers.close());
  const { id, status, isolation } = await servers.add(server.input);
  expect([status, isolation]).toEqual(['connected', 'bubblewrap']);

  const project = await server.addProject('Notes', { 'a.md': 'first' });
  const { id: environment } = await servers.allocate(id, project, 'request');
  expect((await servers.allocate(id, project, 'request')).id).toBe(environment);
  const state = async () => (await servers.environment(id, environment)).status;
  await expect.poll(state, { timeout: PATIENCE_MS }).toBe('ready');

  const { v2 } = await servers.clients(id, '/workspace', environment, 1);
  const [model] = await servers.models(id, '/workspace');
  const { data: session } = await v2.session.create({});
  await v2.session.prompt({
    sessionID: session?.id ?? '',
    model: { providerID: model?.providerId ?? '', modelID: model?.modelId ?? '' },
    parts: [{ type: 'text', text: 'Go on' }],
  });
  const { manifest, readBlock } = await servers.resultSource(id, environment);
  expect(manifest.files.map(({ path }) => path).sort()).toEqual(['a.md', 'b.md']);
  expect(Buffer.from(await readBlock(sha256('second'))).toString()).toBe('second');

  await server.startEnvironmentAnew(environment);
  expect((await v2.session.list({})).response.status).toBe(409);
  expect(await servers.stopEnvironment(id, environment, 2)).toMatchObject({ status: 'stopped' });
});

test.each([
  ['no files', [], 'ad301433f67ec7108b54797ac5d7a61df8c92f62fa52ae631da3f49731576ac3'],
  [
    'two',
    ['B.txt b', 'a.txt a'],
    'ee5d89d6b4afa25056b19531c6b4d732ab79cb8052a1f7f76470843c6742ff26',
  ],
])('the digest of a manifest with %s', (_, files, digest) => {
  const listed = files.map(file => {
    const [path = '', content = ''] = file.split(' ');
    return { path, digest: sha256(content), bytes: content.length, executable: false };
  });
  expect(manifestDigest({ version: 1, files: listed })).toBe(digest);
});
