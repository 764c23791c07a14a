import { onTestFinished } from 'vitest';
import type { SessionRule } from '../../../src/main/services/server-chats/prompt/task-policy.ts';
import { RemoteConnections } from '../../../src/main/services/servers/connections/remote-connections.ts';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { openedStore } from '../records/opened-store.ts';
import { testVault } from '../sign-in-device.ts';
import { startTestServer } from './stand-in-server.ts';

/** A session in an environment of a managed server, to which a chat named "chat" is bound. */
export async function managedChat(script: ModelScript, permission: readonly SessionRule[] = []) {
  const router = await startStandInRouter({ script });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { key } = router.issueKey();
  const server = await startTestServer({ kind: 'supervisor', router: { url: router.url, key } });
  const { store } = openedStore();
  const connections = new RemoteConnections(store, testVault());
  onTestFinished(() => connections.close());
  const { id: connectionId } = await connections.add(server.input);
  const project = await server.addProject('Notes', { 'a.md': 'first' });
  const { id: environmentId } = await connections.allocate(connectionId, project, 'request');
  while ((await connections.environment(connectionId, environmentId)).status !== 'ready');
  const directory = '/workspace';
  const client = await connections.clients(connectionId, directory, environmentId, 1);
  const { data: session } = await client.v2.session.create({ permission: [...permission] });
  if (!session) throw new Error('the engine made no session');
  const sessionId = session.id;
  const binding = {
    chatId: 'chat',
    connectionId,
    sessionId,
    directory,
    environmentId,
    generation: 1,
  };
  return {
    router,
    server,
    store,
    connections,
    client,
    binding,
    /** The texts of each message that the engine has of the user. */
    async asked(): Promise<readonly (readonly string[])[]> {
      const { data = [] } = await client.v2.session.messages({ sessionID: sessionId });
      return data
        .filter(({ info }) => info.role === 'user')
        .map(({ parts }) => parts.flatMap(part => (part.type === 'text' ? [part.text] : [])));
    },
  };
}
