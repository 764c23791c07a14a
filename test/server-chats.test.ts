import { expect, onTestFinished, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { RemoteConnectionInfo } from '../src/domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { RemoteConnections } from '../src/main/services/servers/connections/remote-connections.ts';
import { STAND_IN_MODELS } from '../stand-ins/router/models.ts';
import { taskScript } from '../stand-ins/router/script.ts';
import type { StandInServer } from '../stand-ins/server/start.ts';
import { workingApp } from './support/application/working-app.ts';
import { PATIENCE_MS } from './support/patience.ts';
import { openedStore } from './support/records/opened-store.ts';
import { startTestServer } from './support/servers/stand-in-server.ts';
import { testVault } from './support/sign-in-device.ts';

const PATIENCE = { timeout: PATIENCE_MS };
const HELD_ONCE = { environments: 1, sessions: 1, texts: [['Hello']] };

test.each([
  ['a new environment', /\/environments$/, { environments: 1, sessions: 0, texts: [] }],
  ['a new session', /\/session$/, { environments: 1, sessions: 1, texts: [] }],
  ['a message', /\/outbox$/, HELD_ONCE],
])('a server that answers a killed application with %s has only one', async (_, path, held) => {
  const { start, router } = await workingApp(taskScript([[{ say: 'Done' }]]));
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind: 'supervisor', router: models });
  await server.addProject('Notes', { 'a.md': 'first' });
  const holds = await lookInto(server);

  const app = await start();
  const { id } = (await app.call('remote.add', server.input)) as RemoteConnectionInfo;
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId: STAND_IN_MODELS[0]?.id,
    tools: { ...DEFAULT_TASK_SETTINGS.tools, browser: false },
    executionTarget: await app.call('remote.defaultTarget', id),
  };
  const request = [settings, 'Hello', [], `chat_req_${'0a'.repeat(16)}`] as const;
  server.cause({ path, method: 'POST', what: 'lost' });
  app.call('agent.startChat', ...request).catch(() => {});
  await expect.poll(holds, PATIENCE).toEqual(held);
  await app.kill();

  const again = await start();
  const servers = () => again.call('remote.list');
  await expect.poll(servers, PATIENCE).toMatchObject([{ status: 'connected' }]);
  // A message that may have gone is never sent by itself.
  if (held.texts.length === 0) await again.call('agent.startChat', ...request);
  const chats = () => again.call('agent.listChats') as Promise<readonly ChatRecord[]>;
  await expect.poll(chats, PATIENCE).toMatchObject([{ status: 'done' }]);
  expect(await holds()).toEqual(HELD_ONCE);
});

/** Counts in the engines of the server, whatever the application has written about them. */
async function lookInto(server: StandInServer) {
  const connections = new RemoteConnections(openedStore().store, testVault());
  onTestFinished(() => connections.close());
  const { id } = await connections.add(server.input);
  return async () => {
    const environments = await connections.environments(id);
    const [environment] = environments;
    const isReady = environment?.status === 'ready' || environment?.status === 'running';
    if (!isReady) return { environments: environments.length, sessions: 0, texts: [] };
    const { directory, generation } = environment;
    const { v2 } = await connections.clients(id, directory, environment.id, generation);
    const { data: sessions = [] } = await v2.session.list({ directory });
    const histories = await Promise.all(
      sessions.map(({ id: sessionID }) => v2.session.messages({ sessionID, directory })),
    );
    const requests = histories
      .flatMap(({ data = [] }) => data)
      .filter(({ info }) => info.role === 'user');
    return {
      environments: environments.length,
      sessions: sessions.length,
      texts: requests.map(({ parts }) =>
        parts.flatMap(part => (part.type === 'text' ? part.text : [])),
      ),
    };
  };
}
