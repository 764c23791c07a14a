import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import { STAND_IN_MODELS } from '../../../../stand-ins/router/models.ts';
import { taskScript } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { CloudWorkspace } from '../../../domain/servers/account-servers.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import type { Core } from '../core.ts';
import { createCore } from '../create-core.ts';

const WORKING = { status: 'connected', router: { status: 'linked', error: null } };
const PATIENCE = { timeout: PATIENCE_MS };

async function serversOf(core: Core): Promise<readonly RemoteConnectionInfo[]> {
  return (await core.dispatch('remote.list', [])) as readonly RemoteConnectionInfo[];
}

test('a server of the account comes by itself, heals by itself, and stays away once removed', async () => {
  let scans = 0;
  await using router = await startStandInRouter({
    folder: temporaryFolder(),
    onRequest({ method, path }) {
      if (method === 'GET' && path === '/app/v1/servers') scans += 1;
    },
  });
  trust(await router.certificate());
  const { serverId, server } = await router.enrolServer();
  const answers = [1];
  const { platform } = testPlatform({
    openExternal: async page => void (await router.authorize(page)),
    messageBox: async () => answers.shift() ?? 0,
  });

  const first = await createCore(platform);
  first.onLoaded();
  await first.dispatch('auth.signIn', [router.secureUrl]);
  await expect.poll(() => serversOf(first), PATIENCE).toMatchObject([WORKING]);
  const [{ id = '' } = {}] = await serversOf(first);
  await server.changePassword();
  const refused = { status: 'error', error: 'remote-authentication-rejected' };
  expect(await first.dispatch('remote.connect', [id])).toMatchObject(refused);
  await expect.poll(() => serversOf(first), PATIENCE).toMatchObject([WORKING]);
  await first.dispatch('remote.remove', [id]);
  await first.shutdown();

  scans = 0;
  const second = await createCore(platform);
  second.onLoaded();
  await expect.poll(() => scans, PATIENCE).toBeGreaterThan(1);
  expect(await serversOf(second)).toEqual([]);
  expect(await second.dispatch('remote.importAccountServer', [serverId])).toMatchObject({
    id,
    ...WORKING,
  });
  // More than the server lists at once.
  const [project] = await Promise.all(Array.from({ length: 65 }, () => server.addProject('Notes')));
  const projects = () => second.dispatch('remote.projects', [id]);
  expect(await projects()).toHaveLength(66);
  expect(await second.dispatch('remote.removeProject', [id, project])).toBe(false);
  expect(await projects()).toHaveLength(66);
  expect(await second.dispatch('remote.removeProject', [id, project])).toBe(true);
  expect(await projects()).toHaveLength(65);
  expect(await second.dispatch('remote.removeAccountServer', [serverId])).toBe(true);
  expect(await serversOf(second)).toEqual([]);
  expect(await second.dispatch('remote.accountServers', [])).toEqual([]);
  await second.shutdown();
});

test('the cloud workspace is there while its user is signed in, and ends when they want', async () => {
  const script = taskScript([[{ say: 'This takes ' }, { pause: 10 * 60_000 }]]);
  await using router = await startStandInRouter({ folder: temporaryFolder(), script });
  trust(await router.certificate());
  const answers = [1, 0];
  const { platform } = testPlatform({
    openExternal: async page => void (await router.authorize(page)),
    messageBox: async () => answers.shift() ?? 1,
  });
  const core = await createCore(platform);
  core.onLoaded();
  await core.dispatch('auth.signIn', [router.secureUrl]);
  const workspace = (await core.dispatch('remote.ensureWorkspace', [])) as CloudWorkspace;
  const ready = { ...WORKING, managed: 'tarn-cloud', nameSource: 'automatic' };
  await expect.poll(() => serversOf(core), PATIENCE).toMatchObject([ready]);

  await core.dispatch('auth.signOut', []);
  expect(await serversOf(core)).toMatchObject([{ status: 'disconnected' }]);
  await core.dispatch('auth.signIn', [router.secureUrl]);
  await expect.poll(() => serversOf(core), PATIENCE).toMatchObject([ready]);

  const [{ id = '' } = {}] = await serversOf(core);
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId: STAND_IN_MODELS[0]?.id,
    executionTarget: await core.dispatch('remote.defaultTarget', [id]),
  };
  await core.dispatch('agent.startChat', [settings, 'Go', [], `chat_req_${'0a'.repeat(16)}`]);
  const chats = () => core.dispatch('agent.listChats', []);
  expect(await chats()).toMatchObject([{ status: 'running' }]);

  expect(await core.dispatch('remote.removeWorkspace', [workspace.id])).toBe(false);
  expect(await core.dispatch('remote.removeWorkspace', [workspace.id])).toBe(true);
  expect(await serversOf(core)).toEqual([]);
  expect(await core.dispatch('remote.workspace', [])).toBeNull();
  expect(await chats()).toMatchObject([{ status: 'stopped' }]);
  await core.shutdown();
});

function trust(certificate: string): void {
  const before = getCACertificates();
  setDefaultCACertificates([...before, certificate]);
  onTestFinished(() => setDefaultCACertificates(before));
}
