/** Real servers with their engines, and what works with the chats on them. */
import { expect, onTestFinished } from 'vitest';
import type { ChatStatus } from '../../../src/domain/chats/chat-records.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import type { Vault } from '../../../src/main/services/account/vault.ts';
import type { RemoteTarget } from '../../../src/main/services/server-chats/lifecycle/environments.ts';
import { RemoteAgentService } from '../../../src/main/services/server-chats/remote-agent-service.ts';
import { RemoteConnections } from '../../../src/main/services/servers/connections/remote-connections.ts';
import { ProjectFilesService } from '../../../src/main/services/servers/projects/project-files-service.ts';
import type { Store } from '../../../src/main/services/store/store.ts';
import { STAND_IN_MODELS } from '../../../stand-ins/router/models.ts';
import { type ModelScript, taskScript } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { EngineModels, SERVER_AGENTS } from '../../../stand-ins/server/managed/engine-models.ts';
import { PATIENCE_MS } from '../patience.ts';
import { openedStore } from '../records/opened-store.ts';
import { testVault } from '../sign-in-device.ts';
import { temporaryFolder } from '../temporary-folder.ts';
import { startTestServer } from './stand-in-server.ts';

/** The server makes an environment, but the answer gets lost. */
export const ALLOCATION = { method: 'POST', path: /\/environments$/, what: 'lost' } as const;
export const LOST = 'remote-connection-failed';

/** `answers` are those of the task's model. */
export async function chatsOnServer(kind: 'opencode' | 'supervisor', answers: ModelScript = []) {
  const script = typeof answers === 'function' ? answers : taskScript(answers);
  const router = await startStandInRouter({ script });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const models = { url: router.url, key: router.issueKey().key };
  const folder = temporaryFolder();
  const server = await startTestServer({ folder, kind, router: models });
  const { store, database } = openedStore();
  const connections = new LinkedConnections(store, testVault());
  onTestFinished(() => connections.close());
  const { id: connectionId } = await connections.add(server.input);
  const projectId = await server.addProject('Notes', { 'a.md': 'first' });
  const executionTarget: RemoteTarget =
    kind === 'opencode'
      ? { kind: 'remote', connectionId, directory: directoryOf(projectId) }
      : { kind: 'remote', connectionId, directory: '/workspace', projectId };
  if (kind === 'opencode') {
    const { v2 } = await connections.clients(connectionId, executionTarget.directory);
    const config = { ...(await new EngineModels(models).config()), agent: SERVER_AGENTS };
    await v2.global.config.update({ config });
  }
  const projects = {
    projectFiles: new ProjectFilesService(connections, store),
    prepareProject: async (settings: TaskSettings) => settings,
    projectGroup: () => undefined,
    projectIdentity: () => undefined,
  };
  let running: RemoteAgentService | undefined;
  onTestFinished(() => running?.shutdown());
  return {
    server,
    /** Keeps all that the server has. */
    folder,
    store,
    database,
    connections,
    connectionId,
    projectId,
    settings: (changes: Partial<TaskSettings> = {}): TaskSettings => ({
      ...DEFAULT_TASK_SETTINGS,
      isolation: kind === 'opencode' ? 'none' : 'process',
      modelId: STAND_IN_MODELS[0]?.id ?? '',
      executionTarget,
      ...changes,
    }),
    /** With nothing in mind but what is stored: as after a sudden end of the application. */
    start(): RemoteAgentService {
      running?.shutdown();
      running = new RemoteAgentService({ store, connections, projects, language: () => 'en' });
      return running;
    },
    /** Gives the agent a task, and waits until it has come so far with it. */
    async say(chatId: string, text: string, status: ChatStatus = 'done'): Promise<void> {
      await running?.send(chatId, text, []);
      // Until the engine has the message, the chat can look as it did before.
      const state = () => {
        const asked = store.listMessages(chatId).findLast(({ role }) => role === 'user');
        return { asked, status: store.getChat(chatId)?.status };
      };
      const patience = { timeout: PATIENCE_MS };
      await expect.poll(state, patience).toMatchObject({ asked: { text }, status });
    },
  };
}

/** What the engine of the chat has, whatever our own records say. */
export async function sessionsBeside(chats: RemoteAgentService, chatId: string) {
  const { client, binding } = await chats.authority.context(chatId);
  const { data = [] } = await client.v2.session.list({ directory: binding.directory });
  return data;
}

function directoryOf(projectId: string): string {
  return `/var/lib/tarn-verdal/projects/${projectId}/workspace`;
}

/** What links a server to the router is tried elsewhere. */
class LinkedConnections extends RemoteConnections {
  readonly #store: Store;

  constructor(store: Store, vault: Vault) {
    super(store, vault);
    this.#store = store;
  }

  override async models() {
    return STAND_IN_MODELS.map(({ id }) => ({ providerId: 'tarn', modelId: id, name: id }));
  }

  override async projects(id: string) {
    if (this.get(id).kind !== 'opencode') return super.projects(id);
    const found = await new ProjectFilesService(this, this.#store).list(id);
    return found.map(({ projectId, directory, name }) => ({ id: projectId, directory, name }));
  }
}
