/** The real engine as the user's server, which asks the stand-in router, and what runs chats on it. */
import { expect, onTestFinished } from 'vitest';
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import { RouterClient } from '../../../src/main/services/router/router-client.ts';
import { RemoteAgentService } from '../../../src/main/services/server-chats/remote-agent-service.ts';
import { RemoteConnections } from '../../../src/main/services/servers/connections/remote-connections.ts';
import { RemoteTarnLink } from '../../../src/main/services/servers/router-link/remote-tarn-link.ts';
import { STAND_IN_MODELS } from '../../../stand-ins/router/models.ts';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../patience.ts';
import { openedStore } from '../records/opened-store.ts';
import { SignInDevice, testVault } from '../sign-in-device.ts';
import { temporaryFolder } from '../temporary-folder.ts';
import { startTestServer } from './stand-in-server.ts';

export async function servedChats(script: ModelScript, pace = 0) {
  const router = await startStandInRouter({ script, pace });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { auth } = new SignInDevice(router);
  await auth.signIn(router.url);
  const server = await startTestServer();
  const { store, database } = openedStore();
  const connections = new RemoteConnections(store, testVault());
  onTestFinished(() => connections.close());
  const link = new RemoteTarnLink({
    folder: temporaryFolder(),
    vault: testVault(),
    openExternal: async page => void (await router.authorize(page)),
    clientFor: baseUrl => new RouterClient({ baseUrl }),
    auth,
    connections,
    version: '1.2.3',
  });
  connections.setRouterLink(link);
  const { id: connectionId } = await connections.add(server.input);
  await link.linkRouter(connectionId);
  const projectId = await server.addProject('Notes', { 'a.md': 'first' });
  const directory = `/var/lib/tarn-verdal/projects/${projectId}/workspace`;

  const told: AgentEvent[] = [];
  const start = () => {
    const started = new RemoteAgentService({ store, connections, language: () => 'en' });
    started.events.subscribe(event => told.push(event));
    return started;
  };
  let service = start();
  onTestFinished(() => service.shutdown());
  const settings = (changes: Partial<TaskSettings> = {}): TaskSettings => ({
    ...DEFAULT_TASK_SETTINGS,
    isolation: 'none',
    tools: { ...DEFAULT_TASK_SETTINGS.tools, browser: false, documents: false },
    modelId: STAND_IN_MODELS[0]?.id ?? '',
    executionTarget: { kind: 'remote', connectionId, directory },
    ...changes,
  });
  return {
    router,
    server,
    store,
    connections,
    connectionId,
    told,
    get service() {
      return service;
    },
    /** With nothing in mind but what is stored. */
    restart(): RemoteAgentService {
      service.shutdown();
      service = start();
      return service;
    },
    /** Moves with everything that is written into the store. */
    written: () => database.prepare('PRAGMA data_version').get()?.data_version,
    settings,
    directory,
    create: (changes?: Partial<TaskSettings>) => service.sessions.create(settings(changes)),
    /** Gives the agent a task, as another device of the user's would. */
    async say(chatId: string, text: string, modelId = STAND_IN_MODELS[0]?.id ?? ''): Promise<void> {
      const { client, binding } = await service.authority.context(chatId);
      const { sessionId: sessionID, directory } = binding;
      const { error } = await client.v2.session.promptAsync({
        sessionID,
        directory,
        model: { providerID: 'tarn', modelID: modelId },
        parts: [{ type: 'text', text }],
      });
      if (error) throw new Error('the engine refused the message', { cause: error });
    },
    /** The parts of the last message. */
    lastParts(chatId: string): readonly MessagePart[] {
      const last = store.listMessages(chatId).at(-1);
      return last?.role === 'assistant' ? last.parts : [];
    },
    until: (chatId: string, status: string) =>
      expect.poll(() => store.getChat(chatId)?.status, { timeout: PATIENCE_MS }).toBe(status),
  };
}
