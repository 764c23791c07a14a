/**
 * Stands behind every chat that runs on a server, as the local agent does behind those of this
 * computer. It owns the modules that do the work, and the order in which they work on a chat.
 */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type {
  ChatRecord,
  ChatTitleLabel,
  MessageRecord,
  SubagentRecord,
} from '../../../domain/chats/chat-records.ts';
import { isBusy, isListed } from '../../../domain/chats/chat-rules.ts';
import type { RevertPreview } from '../../../domain/git/task-changes.ts';
import type { LanguageToolStatus } from '../../../domain/language-tools/language-tools.ts';
import { portErrorCode, VerdalError } from '../../../domain/ports/port-errors.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { AgentPort, MessageFile } from '../chats/execution/agent-port.ts';
import { log } from '../log/log.ts';
import { ServiceEmitter } from '../log/service-emitter.ts';
import type { RemoteClients } from '../servers/connections/remote-clients.ts';
import type { RemoteConnections } from '../servers/connections/remote-connections.ts';
import type { ProjectFilesService } from '../servers/projects/project-files-service.ts';
import type { Store } from '../store/store.ts';
import { RemoteAgentAuthority, SESSION_DELETED } from './agent-authority.ts';
import { RemoteAgentDecisions } from './agent-decisions.ts';
import { RemoteAgentJournal } from './agent-journal.ts';
import { ServerChatFollower } from './chat-follower.ts';
import { ServerChatQueues } from './chat-queues.ts';
import { ServerChatReads } from './chat-reads.ts';
import { ServerChatRecords } from './chat-records.ts';
import { ServerChatSessions } from './chat-sessions.ts';
import { ServerChatSettings } from './chat-settings.ts';
import { RemoteAgentDeletion } from './deletion/remote-agent-deletion.ts';
import { answered, replyTo } from './engine-answers.ts';
import { forgetServer } from './forget-server.ts';
import type { Attachment } from './lifecycle/attach-session.ts';
import { RemoteAgentLifecycle } from './lifecycle/remote-agent-lifecycle.ts';
import { RemoteAgentObservation } from './observation/remote-agent-observation.ts';
import { ManagedOutbox } from './outbox/managed-outbox.ts';
import { PendingRequests } from './pending-requests.ts';
import { RemotePromptConfig } from './prompt/remote-prompt-config.ts';
import { RemoteAgentSending } from './sending/remote-agent-sending.ts';
import { SentWords } from './sending/sent-words.ts';
import { RemoteAgentSnapshots } from './snapshots/remote-agent-snapshots.ts';
import { RemoteTurnControls } from './turns/remote-turn-controls.ts';

const CANCELLED = 'remote-operation-cancelled';

/** The projects of servers that are connected directly. */
export interface ServerProjects {
  readonly projectFiles: ProjectFilesService;
  /** Takes the task's local project to the server, once for each request. */
  prepareProject(settings: TaskSettings, requestId: string): Promise<TaskSettings>;
  /** Null for a home that belongs to one chat; undefined where no project with an id is known. */
  projectGroup(connectionId: string, directory: string): string | null | undefined;
  /** The local folder of the project that lies there. */
  projectIdentity(connectionId: string, directory: string): string | undefined;
}

export interface RemoteAgentOptions {
  readonly store: Store;
  readonly connections: RemoteConnections;
  readonly language: () => 'ru' | 'en';
  readonly projects?: ServerProjects;
  /** For those who listen before the service is there. */
  readonly events?: ServiceEmitter<AgentEvent>;
}

export class RemoteAgentService implements AgentPort {
  readonly events: ServiceEmitter<AgentEvent>;
  readonly authority: RemoteAgentAuthority;
  /** Tells agents what the user wants of them everywhere. */
  readonly prompts: RemotePromptConfig;
  readonly settings: ServerChatSettings;
  readonly sessions: ServerChatSessions;
  /** Of managed servers; the messages to others wait on this computer. */
  readonly queues: ServerChatQueues;
  readonly #options: RemoteAgentOptions;
  readonly #state: RemoteAgentJournal;
  readonly #decisions: RemoteAgentDecisions;
  readonly #records: ServerChatRecords;
  readonly #reads: ServerChatReads;
  readonly #snapshots: RemoteAgentSnapshots;
  readonly #observation: RemoteAgentObservation;
  readonly #outbox: ManagedOutbox;
  readonly #turns: RemoteTurnControls;
  readonly #deletion: RemoteAgentDeletion;
  readonly #sending: RemoteAgentSending;
  readonly #follower: ServerChatFollower;
  readonly #operations = new SerialQueue();
  #isClosed = false;

  constructor(options: RemoteAgentOptions) {
    const { store, connections, projects, language, events = new ServiceEmitter() } = options;
    const state = new RemoteAgentJournal(store);
    const authority = new RemoteAgentAuthority({ store, connections, state });
    const binding = (chatId: string) => authority.binding(chatId);
    const decisions = new RemoteAgentDecisions({
      binding,
      settings: chatId => authority.chat(chatId).settings,
    });
    const emit = (event: AgentEvent) => events.emit(event);
    // What the modules need of one another is called only when all of them are there.
    const core = {
      store,
      state,
      connections,
      authority,
      decisions,
      requests: new PendingRequests(),
      emit,
      log,
      closed: () => this.#isClosed,
      busy: (chatId: string) => this.#isBusy(chatId),
      assertIdle: (chatId: string) => this.#assertIdle(chatId),
      ordered: <T>(key: string, operation: () => Promise<T>) => this.#ordered(key, operation),
      patch: (...change: Parameters<ServerChatRecords['patch']>) => records.patch(...change),
      mapping: (chatId: string) => records.mapping(chatId),
      messages: (chatId: string, observe?: boolean) => reads.messages(chatId, observe),
      refreshAfterMutation: (...done: Parameters<ServerChatReads['refreshAfterMutation']>) =>
        reads.refreshAfterMutation(...done),
    };
    const records = new ServerChatRecords({
      ...core,
      isSettling: chatId => deletion.isSettling(chatId),
    });
    const prompts = new RemotePromptConfig({
      ...core,
      projectPrepared: () => projects !== undefined,
      updateSettings: (...change) => settings.update(...change),
    });
    const settings = new ServerChatSettings({ ...core, ...projects, prompts });
    const snapshots = new RemoteAgentSnapshots({
      ...core,
      context: chatId => authority.context(chatId),
      assertCurrent: held => authority.assertCurrent(held),
      rubCatalog: chatId => this.#usesAccount(chatId),
      policyMatches: (...policy) => settings.policyMatches(...policy),
      policySeen: (...policy) => settings.policySeen(...policy),
      permissionRules: task => settings.permissionRules(task),
      sessionGone: (...session) => deletion.sessionGone(...session),
      markSessionDeleted: (...session) => deletion.forgetDeletedElsewhere(...session),
      sessionDeleted: chatId => deletion.sessionDeletedEvent(chatId),
      queueRefresh: chatId => observation.queueRefresh(chatId),
      outbox: {
        chatIds: () => outbox.chatIds(),
        nextWork: chatId => outbox.nextWork(chatId),
        changes: chatId => outbox.changes(chatId),
      },
      observed: chatId => observation.wanted.has(chatId),
      allowGranted: (...granted) => void this.#allowGranted(...granted),
      saveDelivery: () => state.save(),
      chat: chatId => authority.chat(chatId),
    });
    const observation: RemoteAgentObservation = new RemoteAgentObservation({
      ...core,
      binding,
      lookup: chatId => state.bindings.get(chatId),
      bindingsInScope: (...scope) => state.bindings.inScope(...scope),
      event: (...event) => snapshots.onRemoteEvent(...event),
      retired: chatId => snapshots.forget(chatId),
      refresh: chatId => void reads.refreshLater(chatId),
    });
    const reads = new ServerChatReads({
      ...core,
      records,
      observation,
      refresh: chatId => snapshots.refresh(chatId),
    });
    const outbox = new ManagedOutbox(store, connections, binding, emit);
    const words = new SentWords(core);
    const modules = {
      ...core,
      ...projects,
      records,
      prompts,
      snapshots,
      observation,
      outbox,
      words,
    };
    const lifecycle = new RemoteAgentLifecycle({
      ...modules,
      policy: task => [...prompts.policy(task)],
      policyMatches: (...policy) => settings.policyMatches(...policy),
      nameRun: (...run) => sessions.nameRun(...run),
      publishForkTitle: fork => this.#publishForkTitle(fork),
      attachSession: (task, sessionId) => this.attachSession(task, sessionId),
      actionScope: (...action) => turns.actionScope(...action),
    });
    const turns = new RemoteTurnControls({
      ...modules,
      lifecycle,
      selectedModelId: task => prompts.selectedModelId(task),
      send: async (chatId, text) => void (await this.send(chatId, text, [])),
      createChat: task => sessions.create(task),
    });
    const deletion: RemoteAgentDeletion = new RemoteAgentDeletion({
      ...modules,
      lifecycle,
      stop: chatId => turns.stop(chatId),
      stopBound: chatId => turns.stopBound(chatId),
    });
    const sessions = new ServerChatSessions({
      ...modules,
      lifecycle,
      forgotten: key => deletion.forgotten(key),
    });
    const sending = new RemoteAgentSending({
      ...modules,
      lifecycle,
      language,
      rename: (chatId, title) => this.rename(chatId, title),
      watch: chatId => observation.watch(chatId),
      queueRefresh: chatId => observation.queueRefresh(chatId),
    });

    this.#options = options;
    this.events = events;
    this.authority = authority;
    this.prompts = prompts;
    this.settings = settings;
    this.sessions = sessions;
    this.queues = new ServerChatQueues({ ...modules, lifecycle });
    this.#state = state;
    this.#decisions = decisions;
    this.#records = records;
    this.#reads = reads;
    this.#snapshots = snapshots;
    this.#observation = observation;
    this.#outbox = outbox;
    this.#turns = turns;
    this.#deletion = deletion;
    this.#sending = sending;
    for (const chatId of outbox.chatIds()) observation.remember(chatId);
    for (const { id, status } of store.busyChats().filter(isListed)) {
      if (state.bindings.has(id) && isBusy(status)) observation.remember(id);
    }
    this.#follower = new ServerChatFollower({
      ...modules,
      retryDeletes: back => deletion.retryDeletes(back),
      drainWaiting: () => sending.drainWaiting(),
    });
    this.#sweepDeleted();
  }

  messages(chatId: string, observe?: boolean): Promise<readonly MessageRecord[]> {
    return this.#reads.messages(chatId, observe);
  }

  async readSession(chatId: string): Promise<void> {
    // What is stored here doesn't tell what has reached the server.
    await this.authority.context(chatId);
    await this.messages(chatId);
  }

  async send(chatId: string, text: string, files: readonly MessageFile[]): Promise<boolean> {
    const epoch = this.authority.epoch(chatId);
    try {
      await this.#sending.send(chatId, text, files);
      return true;
    } catch (error) {
      const isStopped = !this.#isClosed && this.authority.epoch(chatId) !== epoch;
      if (isStopped && portErrorCode(error) === CANCELLED) return false;
      throw error;
    }
  }

  stop(chatId: string): Promise<void> {
    return this.#turns.stop(chatId);
  }

  subagents(chatId: string): Promise<readonly SubagentRecord[]> {
    return this.#snapshots.subagents(chatId);
  }

  stopActivity(chatId: string, activityId: string): Promise<void> {
    return this.#turns.stopActivity(chatId, activityId);
  }

  resend(chatId: string, messageId: string): Promise<void> {
    return this.#turns.resend(chatId, messageId);
  }

  revertPreview(chatId: string, messageId: string): Promise<RevertPreview> {
    return this.#turns.revertPreview(chatId, messageId);
  }

  /** The server leaves no file behind that it could name. */
  async revert(chatId: string, messageId: string): Promise<readonly string[]> {
    await this.#turns.revert(chatId, messageId);
    return [];
  }

  async unrevert(chatId: string): Promise<readonly string[]> {
    await this.#turns.unrevert(chatId);
    return [];
  }

  /** Only this computer tells which languages it could check. */
  async languageToolStatus(chatId: string): Promise<LanguageToolStatus> {
    return { ...(await this.#turns.languageToolStatus(chatId)), languages: [] };
  }

  compact(chatId: string): Promise<void> {
    return this.#turns.compact(chatId);
  }

  answerPermission(...answer: Parameters<AgentPort['answerPermission']>): Promise<void> {
    return this.#turns.answerPermission(...answer);
  }

  answerQuestion(...answer: Parameters<AgentPort['answerQuestion']>): Promise<void> {
    return this.#turns.answerQuestion(...answer);
  }

  dismissQuestion(chatId: string, partId: string): Promise<void> {
    return this.#turns.dismissQuestion(chatId, partId);
  }

  fork(chatId: string, messageId: string | null): Promise<ChatRecord> {
    return this.#turns.fork(chatId, messageId);
  }

  duplicate(chatId: string): Promise<ChatRecord> {
    return this.#turns.duplicate(chatId);
  }

  /** Null where a copy of the chat costs nothing. */
  quoteCloudAction(...action: Parameters<RemoteTurnControls['quoteCloudAction']>) {
    return this.#turns.quoteCloudAction(...action);
  }

  /** False: the agent has to hear of it in another way. */
  appNotice(chatId: string, text: string): Promise<boolean> {
    return this.#turns.appNotice(chatId, text);
  }

  /** The session gets its title first: other devices show that one. */
  async rename(chatId: string, title: string, titleLabel: ChatTitleLabel = null): Promise<void> {
    const { binding, client } = await this.authority.context(chatId);
    const { sessionId: sessionID, directory } = binding;
    const call = client.v2.session.update({ sessionID, directory, title });
    await answered(call, 'remote-rename-failed');
    this.authority.assertCurrent(binding);
    this.#records.patch(chatId, { title, titleLabel }, false);
  }

  async pin(chatId: string, pinned: boolean): Promise<void> {
    this.#patchQuietly(chatId, { pinned });
  }

  async restore(chatId: string): Promise<void> {
    this.#patchQuietly(chatId, { deletedAt: null });
  }

  async archive(chatId: string, archived: boolean): Promise<void> {
    const changes = { archivedAt: archived ? Date.now() : null };
    if (this.#records.patchOrphan(chatId, changes)) return;
    await this.#deletion.settle(chatId, async () => {
      if (archived) {
        await this.#deletion.stopOnTheWayOut(chatId);
        this.#observation.unwatch(chatId);
      }
      this.#patchQuietly(chatId, changes);
    });
  }

  /** Deletes the chat on its server too, and so on all devices of the user. */
  remove(chatId: string): Promise<void> {
    return this.#deletion.remove(chatId);
  }

  purge(chatId: string): Promise<void> {
    return this.#deletion.purge(chatId);
  }

  /** Whether another client has deleted the session: then the chat is gone here too. */
  dropIfDeleted(chatId: string): Promise<boolean> {
    return this.#deletion.dropIfDeleted(chatId);
  }

  /** Makes a chat of a session that is on a server already. */
  attachSession(
    settings: TaskSettings,
    sessionId: string,
    { observe = true, current = () => true, title }: Partial<Attachment> = {},
  ): Promise<ChatRecord> {
    return this.sessions.attach(settings, { sessionId, observe, current, title });
  }

  /** Whether a chat of the user's works in that directory of the server. */
  ownsDirectory(connectionId: string, directory: string): boolean {
    return [...this.#state.bindings.values()].some(
      binding =>
        binding.connectionId === connectionId &&
        binding.directory === directory &&
        this.#options.store.getChat(binding.chatId) !== null,
    );
  }

  forgetConnection(connectionId: string): void {
    forgetServer(
      {
        store: this.#options.store,
        state: this.#state,
        authority: this.authority,
        decisions: this.#decisions,
        observation: this.#observation,
        outbox: this.#outbox,
        emit: event => this.events.emit(event),
      },
      connectionId,
    );
  }

  /** The servers work on; what was begun here is found again at the next start. */
  shutdown(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#outbox.close();
    this.#follower.close();
    this.authority.close();
    this.#observation.close();
  }

  #ordered<T>(key: string, operation: () => Promise<T>): Promise<T> {
    return this.#operations.run(key, () => {
      if (this.#isClosed) throw new VerdalError(CANCELLED);
      return operation();
    });
  }

  #isBusy(chatId: string): boolean {
    if (this.#state.delivery.has(chatId) || this.#sending.promptWaiting(chatId)) return true;
    const chat = this.#options.store.getChat(chatId);
    return chat !== null && isListed(chat) && isBusy(chat.status);
  }

  #assertIdle(chatId: string): void {
    if (!this.#isBusy(chatId) && !this.#outbox.chatIds().includes(chatId)) return;
    throw new VerdalError('remote-task-busy');
  }

  /** Only a server that is connected directly has its models from the account of this computer. */
  #usesAccount(chatId: string): boolean {
    const binding = this.#state.bindings.get(chatId);
    if (!binding || binding.environmentId !== null) return false;
    const { connectionId } = binding;
    const server = this.#options.connections.list().find(({ id }) => id === connectionId);
    return server?.kind === 'opencode';
  }

  async #allowGranted(
    chatId: string,
    { v2 }: RemoteClients,
    directory: string,
    requestIds: readonly string[],
  ): Promise<void> {
    for (const requestID of requestIds) {
      // One that fails may have been answered elsewhere: the next look shows it.
      await replyTo(v2.permission.reply({ requestID, directory, reply: 'once' }));
    }
    this.#observation.queueRefresh(chatId);
  }

  async #publishForkTitle({ id, title, titleLabel }: ChatRecord): Promise<void> {
    try {
      await this.rename(id, title, titleLabel);
    } catch (error) {
      log(`remote: fork title of ${id} not published: ${messageOf(error)}`);
    }
  }

  #patchQuietly(chatId: string, changes: Partial<ChatRecord>): void {
    if (this.#records.patchOrphan(chatId, changes)) return;
    this.#records.patch(chatId, changes, false);
  }

  /** What an earlier run knew to be deleted on its server, and could not clear away. */
  #sweepDeleted(): void {
    for (const [chatId, mark] of this.#state.detached) {
      if (!mark.startsWith(SESSION_DELETED)) continue;
      if (this.#options.store.getChat(chatId)) this.#deletion.forgetPurged(chatId);
      else if (this.#state.detached.delete(chatId)) this.#state.save();
    }
  }
}
