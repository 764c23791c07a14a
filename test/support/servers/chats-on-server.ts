/** Real servers with their engines, and what makes, stops and deletes the chats on them. */
import { onTestFinished } from 'vitest';
import type { ChatRecord, MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../../src/domain/chats/chat-rules.ts';
import { EMPTY_QUEUE } from '../../../src/domain/chats/message-queue.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import { RemoteAgentAuthority } from '../../../src/main/services/server-chats/agent-authority.ts';
import { RemoteAgentDecisions } from '../../../src/main/services/server-chats/agent-decisions.ts';
import { RemoteAgentJournal } from '../../../src/main/services/server-chats/agent-journal.ts';
import { RemoteAgentDeletion } from '../../../src/main/services/server-chats/deletion/remote-agent-deletion.ts';
import { answered } from '../../../src/main/services/server-chats/engine-answers.ts';
import type { RemoteTarget } from '../../../src/main/services/server-chats/lifecycle/environments.ts';
import { RemoteAgentLifecycle } from '../../../src/main/services/server-chats/lifecycle/remote-agent-lifecycle.ts';
import { PendingRequests } from '../../../src/main/services/server-chats/pending-requests.ts';
import {
  remotePermissionRules,
  taskPolicyMatches,
} from '../../../src/main/services/server-chats/prompt/task-policy.ts';
import { RemoteTurnControls } from '../../../src/main/services/server-chats/turns/remote-turn-controls.ts';
import { RemoteConnections } from '../../../src/main/services/servers/connections/remote-connections.ts';
import type { Store } from '../../../src/main/services/store/store.ts';
import { digestOf } from '../../../src/shared/node/digest.ts';
import { SerialQueue } from '../../../src/shared/serial-queue.ts';
import { messageOf } from '../../../src/shared/unknown-values.ts';
import { STAND_IN_MODELS } from '../../../stand-ins/router/models.ts';
import { type ModelScript, taskScript } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { EngineModels } from '../../../stand-ins/server/managed/engine-models.ts';
import { PATIENCE_MS } from '../patience.ts';
import { openedStore } from '../records/opened-store.ts';
import { testVault } from '../sign-in-device.ts';
import { startTestServer } from './stand-in-server.ts';

/** The answers are those of the task's model. */
export async function chatsOnServer(kind: 'opencode' | 'supervisor', answers: ModelScript = []) {
  const script = typeof answers === 'function' ? answers : taskScript(answers);
  const router = await startStandInRouter({ script });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind, router: models });
  const { store } = openedStore();
  const connections = new LinkedConnections(store, testVault());
  onTestFinished(() => connections.close());
  const { id: connectionId } = await connections.add(server.input);
  const projectId = await server.addProject('Notes', { 'a.md': 'first' });
  if (kind === 'opencode') {
    const { v2 } = await connections.clients(connectionId, '/');
    await v2.global.config.update({ config: (await new EngineModels(models).config()) ?? {} });
  }
  const target: RemoteTarget =
    kind === 'opencode'
      ? { kind: 'remote', connectionId, directory: directoryOf(projectId) }
      : { kind: 'remote', connectionId, directory: '/workspace', projectId };
  const settings = (changes: Partial<TaskSettings> = {}): TaskSettings => ({
    ...DEFAULT_TASK_SETTINGS,
    isolation: kind === 'opencode' ? 'none' : 'process',
    modelId: STAND_IN_MODELS[0]?.id ?? '',
    executionTarget: target,
    ...changes,
  });
  return {
    server,
    store,
    connections,
    connectionId,
    settings,
    /** What works with the chats, with nothing in mind but what is stored: as after a start. */
    start: () => new ServerChats(store, connections),
  };
}

/** A small part of the whole, which reads the chats only when it is asked to. */
export class ServerChats {
  readonly state: RemoteAgentJournal;
  readonly authority: RemoteAgentAuthority;
  readonly decisions: RemoteAgentDecisions;
  readonly requests = new PendingRequests();
  readonly lifecycle: RemoteAgentLifecycle;
  readonly deletion: RemoteAgentDeletion;
  readonly turns: RemoteTurnControls;
  readonly log: string[] = [];
  readonly removed: string[] = [];
  readonly #store: Store;
  readonly #operations = new SerialQueue();

  constructor(store: Store, connections: RemoteConnections) {
    this.#store = store;
    const state = new RemoteAgentJournal(store);
    const authority = new RemoteAgentAuthority({ store, connections, state });
    const decisions = new RemoteAgentDecisions({
      binding: chatId => authority.binding(chatId),
      settings: chatId => authority.chat(chatId).settings,
    });
    const nothing = () => {};
    const common = {
      state,
      store,
      connections,
      authority,
      decisions,
      requests: this.requests,
      observation: {
        watch: nothing,
        unwatch: nothing,
        queueRefresh: nothing,
        cancelRefresh: nothing,
      },
      outbox: {
        reserveControl: () => 1,
        refresh: async () => EMPTY_QUEUE,
        pause: async () => {},
        clear: async () => {},
        forgetChat: nothing,
      },
      snapshots: {
        forget: nothing,
        subagents: async () => [],
        children: async (chatId: string) => {
          const { client, binding } = await authority.context(chatId);
          const { sessionId: sessionID, directory } = binding;
          return answered(client.v2.session.children({ sessionID, directory }), 'children');
        },
      },
      closed: () => false,
      emit: (event: { type: string; chatId?: string }) => {
        if (event.type === 'chat.removed' && event.chatId) this.removed.push(event.chatId);
      },
      log: (line: string) => void this.log.push(line),
      patch: (chatId: string, changes: Partial<ChatRecord>) => {
        const { sessionId } = authority.binding(chatId);
        store.putChat({ ...authority.chat(chatId), ...changes }, sessionId);
      },
      busy: (chatId: string) => isBusy(authority.chat(chatId).status),
      messages: (chatId: string) => this.messages(chatId),
      ordered: <T>(chatId: string, operation: () => Promise<T>) =>
        this.#operations.run(chatId, operation),
    };
    this.state = state;
    this.authority = authority;
    this.decisions = decisions;
    this.lifecycle = new RemoteAgentLifecycle({
      ...common,
      policy: settings => remotePermissionRules(settings),
      policyMatches: taskPolicyMatches,
      nameRun: nothing,
      publishForkTitle: async () => {},
      attachSession: (settings, sessionId) =>
        this.lifecycle.attachBoundSession(settings, {
          sessionId,
          observe: true,
          current: () => true,
        }),
      actionScope: (...action) => this.turns.actionScope(...action),
    });
    this.turns = new RemoteTurnControls({
      ...common,
      lifecycle: this.lifecycle,
      selectedModelId: ({ modelId }) => modelId,
      mapping: () => ({ hostPath: path => path }),
      refreshAfterMutation: async () => {},
      assertIdle: nothing,
      send: async () => {},
      createChat: settings => this.create(settings),
    });
    this.deletion = new RemoteAgentDeletion({
      ...common,
      lifecycle: this.lifecycle,
      stop: chatId => this.turns.stop(chatId),
      stopBound: chatId => this.turns.stopBound(chatId),
    });
  }

  create(settings: TaskSettings): Promise<ChatRecord> {
    return this.lifecycle.createBoundChat(settings, digestOf(settings));
  }

  /** Only who said what, in turns; as last read while the chat's environment is stopped. */
  async messages(chatId: string): Promise<readonly MessageRecord[]> {
    try {
      const feed = await this.#read(chatId);
      this.#store.replaceMessages(chatId, feed);
    } catch (error) {
      if (messageOf(error) !== 'remote-environment-scope-retired') throw error;
    }
    return this.#store.listMessages(chatId);
  }

  async #read(chatId: string): Promise<readonly MessageRecord[]> {
    const { client, binding, chat } = await this.authority.context(chatId);
    const { sessionId: sessionID, directory } = binding;
    const history = client.v2.session.messages({ sessionID, directory });
    const rows = await answered(history, 'history');
    return rows.flatMap(({ info, parts }, index): MessageRecord[] => {
      const { id } = info;
      const text = parts.map(part => (part.type === 'text' ? part.text : '')).join('');
      const createdAt = info.time.created;
      if (info.role === 'user') return [{ id, role: 'user', createdAt, text, attachments: [] }];
      if (rows[index - 1]?.info.role === 'assistant') return [];
      const { modelId } = chat.settings;
      const answer = {
        id,
        role: 'assistant',
        createdAt,
        modelId,
        parts: [],
        status: 'done',
      } as const;
      return [{ ...answer, usage: null, error: null }];
    });
  }

  /** Gives the agent a task, and waits until it has ended it or asks something. */
  async say(chatId: string, text: string): Promise<void> {
    const { client, binding } = await this.authority.context(chatId);
    const { sessionId: sessionID, directory } = binding;
    const [model] = STAND_IN_MODELS;
    const { error } = await client.v2.session.prompt(
      {
        sessionID,
        directory,
        model: { providerID: 'tarn', modelID: model?.id ?? '' },
        parts: [{ type: 'text', text }],
      },
      { signal: AbortSignal.timeout(PATIENCE_MS) },
    );
    if (error) throw new Error('the agent failed', { cause: error });
  }
}

function directoryOf(projectId: string): string {
  return `/var/lib/tarn-verdal/projects/${projectId}/workspace`;
}

/** What links a server to the router is tried elsewhere. */
class LinkedConnections extends RemoteConnections {
  override async models() {
    return STAND_IN_MODELS.map(({ id }) => ({ providerId: 'tarn', modelId: id, name: id }));
  }
}
