import { onTestFinished } from 'vitest';
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type { ConnectionKind } from '../../../src/domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { RemoteAgentAuthority } from '../../../src/main/services/server-chats/agent-authority.ts';
import { RemoteAgentJournal } from '../../../src/main/services/server-chats/agent-journal.ts';
import { ManagedOutbox } from '../../../src/main/services/server-chats/outbox/managed-outbox.ts';
import { RemotePromptConfig } from '../../../src/main/services/server-chats/prompt/remote-prompt-config.ts';
import type { SessionRule } from '../../../src/main/services/server-chats/prompt/task-policy.ts';
import { RemoteConnections } from '../../../src/main/services/servers/connections/remote-connections.ts';
import { STAND_IN_MODELS } from '../../../stand-ins/router/models.ts';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { EngineModels } from '../../../stand-ins/server/managed/engine-models.ts';
import { chat } from '../records/chat-records.ts';
import { openedStore } from '../records/opened-store.ts';
import { testVault } from '../sign-in-device.ts';
import { startTestServer } from './stand-in-server.ts';

/** What links a server to the router is tried elsewhere. */
class LinkedConnections extends RemoteConnections {
  override async models() {
    return STAND_IN_MODELS.map(({ id }) => ({ providerId: 'tarn', modelId: id, name: id }));
  }
}

/** A chat named "chat" with its session on a real engine, which asks the script for its answers. */
export async function boundChat(
  kind: Exclude<ConnectionKind, 'cloud'>,
  script: ModelScript,
  permission: readonly SessionRule[] = [],
) {
  const router = await startStandInRouter({ script });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind, router: models });
  const { store } = openedStore();
  const connections = new LinkedConnections(store, testVault());
  onTestFinished(() => connections.close());
  const { id: connectionId } = await connections.add(server.input);
  const project = await server.addProject('Notes', { 'a.md': 'first' });
  const place =
    kind === 'opencode'
      ? { directory: `/var/lib/tarn-verdal/projects/${project}/workspace` }
      : { directory: '/workspace', environmentId: await readyEnvironment(connections, project) };
  const { directory, environmentId } = place;
  const generation = environmentId === undefined ? undefined : 1;
  const client = await connections.clients(connectionId, directory, environmentId, generation);
  if (kind === 'opencode') {
    const config = (await new EngineModels(models).config()) ?? {};
    await client.v2.global.config.update({ config });
  }
  const { data: session } = await client.v2.session.create({ permission: [...permission] });
  if (!session) throw new Error('the engine made no session');
  const { id: sessionId } = session;
  const binding = {
    chatId: 'chat',
    connectionId,
    sessionId,
    directory,
    environmentId: environmentId ?? null,
    generation: 1,
  };
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId: STAND_IN_MODELS[0]?.id ?? '',
    executionTarget: { kind: 'remote', connectionId, ...place },
  } as const;
  new RemoteAgentJournal(store).bindChat(chat('chat', { settings }), binding);

  return {
    server,
    store,
    connections,
    client,
    binding,
    settings,
    /** The texts of each message that the engine has of the user, whatever our records say. */
    async asked(): Promise<readonly (readonly string[])[]> {
      const { data = [] } = await client.v2.session.messages({ sessionID: sessionId });
      return data
        .filter(({ info }) => info.role === 'user')
        .map(({ parts }) => parts.flatMap(part => (part.type === 'text' ? [part.text] : [])));
    },
    /** What works with the chat, with nothing in mind but what is stored: as after a start. */
    start(emit: (event: AgentEvent) => void = () => {}) {
      const state = new RemoteAgentJournal(store);
      const authority = new RemoteAgentAuthority({ store, connections, state });
      const outbox = new ManagedOutbox(store, connections, id => authority.binding(id), emit);
      const prompts = new RemotePromptConfig({
        store,
        state,
        connections,
        authority,
        projectPrepared: () => false,
        updateSettings: async () => {},
        log: () => {},
      });
      return { state, authority, outbox, prompts };
    },
  };
}

async function readyEnvironment(connections: RemoteConnections, project: string): Promise<string> {
  const [{ id: connectionId = '' } = {}] = connections.list();
  const { id } = await connections.allocate(connectionId, project, 'request');
  while ((await connections.environment(connectionId, id)).status !== 'ready');
  return id;
}
