/**
 * Stands behind every chat of this computer. It owns the modules of the local agent and what is only
 * the chats' own bookkeeping; everything else it hands to the module that knows how.
 */
import type { ChatNetworkRetry } from '../../../domain/agent/agent-events.ts';
import type {
  ChatRecord,
  MessageRecord,
  RelayUsage,
  SubagentRecord,
} from '../../../domain/chats/chat-records.ts';
import { isBusy, isListed } from '../../../domain/chats/chat-rules.ts';
import type { AnsweredBy, PermissionDecision } from '../../../domain/chats/message-parts.ts';
import type { FileDiff } from '../../../domain/git/repository-changes.ts';
import type { RevertPreview, TaskChanges } from '../../../domain/git/task-changes.ts';
import type { LanguageToolStatus } from '../../../domain/language-tools/language-tools.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import type { TerminalLaunch } from '../sandbox/sandbox-driver.ts';
import { AgentContext } from './agent-context.ts';
import type { AgentOptions } from './agent-options.ts';
import { appNotice } from './chats/app-notice.ts';
import { readOnlyAgent } from './chats/chat-agent.ts';
import { ChatPlaces, type PreviewPlace } from './chats/chat-places.ts';
import { ChatRemoval } from './chats/chat-removal.ts';
import { compactChat } from './chats/compact-chat.ts';
import { NewChats } from './chats/new-chats.ts';
import { revokeFolder } from './chats/revoke-folder.ts';
import { type PrepareSettings, SettingsChanges } from './chats/settings-changes.ts';
import { AgentEnvironment } from './environment/agent-environment.ts';
import { checkLocalConnector } from './environment/check-local-connector.ts';
import { ChatLanguageTools } from './environment/language-tools.ts';
import { AgentEvents } from './events/agent-events.ts';
import { AgentApprovals } from './permissions/agent-approvals.ts';
import { callerSession } from './permissions/bridge-callers.ts';
import { seesFile } from './permissions/seen-files.ts';
import { AgentPrompt } from './prompt/agent-prompt.ts';
import type { PromptAttachment } from './prompt/prompt-parts.ts';
import { AgentSessions, type InChatOrder } from './sessions/agent-sessions.ts';
import { AgentTurns } from './turns/agent-turns.ts';
import { AgentUndo } from './undo/agent-undo.ts';

export class AgentService {
  readonly context: AgentContext;
  /** Also decides on what agents do outside their sandbox. */
  readonly approvals: AgentApprovals;
  readonly #prompt: AgentPrompt;
  readonly #sessions: AgentSessions;
  readonly #environment: AgentEnvironment;
  readonly #undo: AgentUndo;
  readonly #turns: AgentTurns;
  readonly #newChats: NewChats;
  readonly #removal: ChatRemoval;
  readonly #changes: SettingsChanges;
  readonly #places: ChatPlaces;
  readonly #languageTools: ChatLanguageTools;
  /** What is sent to a chat and the changes of its settings never overtake each other. */
  readonly #chatOperations = new SerialQueue();

  constructor(options: AgentOptions) {
    const context = new AgentContext(options);
    const prompt = new AgentPrompt(context);
    const approvals = new AgentApprovals(context, prompt, sessionId => sessions.rebuild(sessionId));
    const inChatOrder: InChatOrder = (chatId, work) => this.#chatOperations.run(chatId, work);
    const sessions: AgentSessions = new AgentSessions(context, approvals, prompt, inChatOrder);
    const events = new AgentEvents(context, sessions, approvals);
    const environment = new AgentEnvironment(context, prompt, sessions, approvals, events);
    const undo = new AgentUndo(context, environment);
    const turns = new AgentTurns(context, prompt, approvals, sessions, environment, undo);
    this.context = context;
    this.approvals = approvals;
    this.#prompt = prompt;
    this.#sessions = sessions;
    this.#environment = environment;
    this.#undo = undo;
    this.#turns = turns;
    this.#newChats = new NewChats(context, sessions, environment);
    this.#removal = new ChatRemoval({ context, prompt, approvals, sessions, turns, undo });
    const services = { context, prompt, approvals, sessions, environment, undo };
    this.#changes = new SettingsChanges({ ...services, turns, inChatOrder });
    this.#places = new ChatPlaces(context, prompt, environment);
    this.#languageTools = new ChatLanguageTools(context, prompt, environment);
    this.#findSessions();
    // Whatever was at work when the application ended works no more.
    for (const chat of options.store.unfinishedChats()) sessions.interruptChat(chat.id);
    for (const chatId of undo.interrupted()) {
      const finishing = inChatOrder(chatId, () => undo.finishInterrupted(chatId));
      void context.quiet(`undo of ${chatId}`, finishing);
    }
  }

  /** Every chat, those of servers too. */
  listChats(): readonly ChatRecord[] {
    return this.context.options.store.listChats();
  }

  async messages(chatId: string): Promise<readonly MessageRecord[]> {
    this.context.assertLocalChat(chatId);
    const sessionId = this.context.chatToSession.get(chatId);
    if (sessionId !== undefined && this.context.env) {
      await this.context.quiet('reload failed', this.#sessions.reloadSession(chatId, sessionId));
    }
    return this.#sessions.snapshotMessages(chatId);
  }

  /** Brings into the stored feed all that the engine has of the chat; fails where it can't tell. */
  readSession(chatId: string): Promise<void> {
    return this.#chatOperations.run(chatId, () => this.#turns.readSession(chatId));
  }

  /** As last stored, the oldest first. */
  subagents(chatId: string): readonly SubagentRecord[] {
    return this.context.options.store.listSubagents(chatId);
  }

  createChat(settings: TaskSettings, requestId?: string | null): ChatRecord {
    return this.#newChats.create(settings, requestId);
  }

  createScheduledChat(
    settings: TaskSettings,
    title: string,
    alsoStore: (chatId: string) => void,
  ): ChatRecord {
    return this.#newChats.createScheduled(settings, title, alsoStore);
  }

  duplicate(chatId: string): ChatRecord {
    return this.#newChats.duplicate(chatId);
  }

  fork(chatId: string, messageId: string | null): ChatRecord {
    return this.#newChats.fork(chatId, messageId);
  }

  /**
   * Ends when the engine has taken the message, not with the answer. False: the chat was stopped
   * before that, and the message is nowhere but with the caller.
   */
  send(
    chatId: string,
    text: string,
    attachments: readonly PromptAttachment[] = [],
  ): Promise<boolean> {
    this.context.assertLocalChat(chatId);
    const mark = this.context.stopMark(chatId);
    return this.#chatOperations.run(chatId, async () => {
      // Who stops a chat also means what still waits to be sent.
      return this.context.unstopped(mark) && this.#turns.send(chatId, text, attachments);
    });
  }

  /** Sends an earlier message again, with those of its files that are still in place. */
  async resend(chatId: string, messageId: string): Promise<void> {
    const chat = this.context.chat(chatId);
    if (!chat) throw new Error('unknown chat');
    if (isBusy(chat.status)) throw new Error('the agent is still answering');
    const message = this.#sessions.snapshotMessages(chatId).find(({ id }) => id === messageId);
    if (message?.role !== 'user') throw new Error('unknown message');
    await this.send(chatId, message.text, await this.#turns.resendable(chat, message.attachments));
  }

  stop(chatId: string): Promise<void> {
    return this.#turns.stop(chatId);
  }

  stopActivity(chatId: string, activityId: string): Promise<void> {
    return this.#turns.stopActivity(chatId, activityId);
  }

  /** Also while the chat works. `prepare` runs when it is the change's turn. */
  updateSettings(
    chatId: string,
    requested: TaskSettings,
    prepare?: PrepareSettings,
  ): Promise<void> {
    return this.#changes.update(chatId, requested, prepare);
  }

  compact(chatId: string): Promise<void> {
    const services = {
      context: this.context,
      environment: this.#environment,
      sessions: this.#sessions,
      undo: this.#undo,
    };
    return compactChat(services, chatId);
  }

  /** False: the agent has to hear of it in another way. */
  appNotice(chatId: string, text: string): Promise<boolean> {
    return appNotice(this.context, this.#prompt, chatId, text);
  }

  answerPermission(
    chatId: string,
    partId: string,
    decision: PermissionDecision,
    note: string,
  ): Promise<void> {
    return this.approvals.answerPermission(chatId, partId, decision, note);
  }

  answerQuestion(
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
    by?: AnsweredBy,
  ): Promise<void> {
    return this.approvals.answerQuestion(chatId, partId, answers, by);
  }

  dismissQuestion(chatId: string, partId: string): Promise<void> {
    return this.approvals.dismissQuestion(chatId, partId);
  }

  async rename(chatId: string, title: string): Promise<void> {
    this.context.patchChat(chatId, { title, titleLabel: null }, { touch: false });
    const { env } = this.context;
    const sessionID = this.context.chatToSession.get(chatId);
    if (!env || sessionID === undefined) return;
    const retitle = async () => {
      const directory = await this.#prompt.directoryOf(env, chatId);
      await env.runtime.client.session.update({ sessionID, directory, title });
    };
    await this.context.quiet(`rename of ${chatId}`, retitle());
  }

  pin(chatId: string, pinned: boolean): void {
    this.context.patchChat(chatId, { pinned }, { touch: false });
  }

  archive(chatId: string, archived: boolean): Promise<void> {
    return this.#removal.archive(chatId, archived);
  }

  remove(chatId: string): Promise<void> {
    return this.#removal.remove(chatId);
  }

  restore(chatId: string): void {
    this.#removal.restore(chatId);
  }

  purge(chatId: string): Promise<void> {
    return this.#removal.purge(chatId);
  }

  /** What the task has changed in its folders. */
  taskChanges(chatId: string): Promise<TaskChanges> {
    return this.#undo.taskChanges(chatId);
  }

  taskDiff(chatId: string, folder: string, file: string): Promise<FileDiff> {
    return this.#undo.taskDiff(chatId, folder, file);
  }

  revertPreview(chatId: string, messageId: string): Promise<RevertPreview> {
    return this.#undo.revertPreview(chatId, messageId);
  }

  /** Nothing is sent while files are put back. Gives those that stay as they are. */
  revert(chatId: string, messageId: string): Promise<readonly string[]> {
    return this.#chatOperations.run(chatId, () => this.#undo.revert(chatId, messageId));
  }

  unrevert(chatId: string): Promise<readonly string[]> {
    return this.#chatOperations.run(chatId, () => this.#undo.unrevert(chatId));
  }

  /** The chat whose agents use this tool session of the host bridge; null when that can't be told. */
  async bridgeChat(toolSession: string): Promise<string | null> {
    const caller = await callerSession(this.context, toolSession);
    return caller?.state.chatId ?? null;
  }

  /** Whether the agents that use this tool session find a file there. */
  seesFile(toolSession: string, path: string): Promise<boolean> {
    return seesFile(this.context, toolSession, path);
  }

  /** Whether the chat's agent may do more than read: ask about calls, plan tasks, and the like. */
  actsForUser(chatId: string): boolean {
    const chat = this.context.chat(chatId);
    return chat !== null && isListed(chat) && !readOnlyAgent(this.context, chat.settings);
  }

  terminalAllowed(chatId: string): boolean {
    const isOn = this.context.chat(chatId)?.settings.tools.terminal !== false;
    return isOn && this.actsForUser(chatId);
  }

  networkRetry(sessionId: string | null, retry: ChatNetworkRetry | null): void {
    this.#sessions.networkRetry(sessionId, retry);
  }

  isOutOfContext(sessionId: string): boolean {
    return this.#sessions.isOutOfContext(sessionId);
  }

  recordUsage(usage: RelayUsage): void {
    this.#sessions.recordUsage(usage);
  }

  usageDraining(sessionId: string | null, draining: boolean): void {
    this.#sessions.usageDraining(sessionId, draining);
  }

  /** A shell where the chat's agent works. */
  terminalCommand(chatId: string): Promise<TerminalLaunch> {
    return this.#places.terminalCommand(chatId);
  }

  previewServerPlace(chatId: string): Promise<PreviewPlace> {
    return this.#places.previewServerPlace(chatId);
  }

  languageToolStatus(chatId: string): Promise<LanguageToolStatus> {
    return this.#languageTools.status(chatId);
  }

  /** The size of the downloaded language servers, in bytes. */
  languageServerCache(): Promise<number> {
    return this.#languageTools.cacheSize();
  }

  /** Leaves what was used since, when a time is given. Tells how many servers it has removed. */
  clearLanguageServerCache(unusedForMs?: number): Promise<number> {
    return this.#languageTools.clearCache(unusedForMs);
  }

  /** Fails when the engine can't use the connector. No task is interrupted for it. */
  async checkLocalConnector(settings: TaskSettings, connectorId: string): Promise<void> {
    if (this.busy()) throw new Error('agent-busy-retry-later');
    await checkLocalConnector(this.context, this.#environment, settings, connectorId);
  }

  /** Takes the connector's tools from all chats, as long as that is still wanted. */
  disconnectConnector(connectorId: string, stillRequested?: () => boolean): Promise<void> {
    return this.#environment.disconnectConnector(connectorId, stillRequested);
  }

  /** Whether somebody would miss the engine now. */
  busy(): boolean {
    const { options, sending } = this.context;
    return (
      this.#environment.isStarting() || sending.size > 0 || options.store.busyChats().some(isLocal)
    );
  }

  /** The user takes back an absolute path. */
  revokeFolder(folder: string): Promise<void> {
    const services = {
      context: this.context,
      environment: this.#environment,
      changes: this.#changes,
    };
    return revokeFolder(services, folder, this.#localChats());
  }

  /** The engine stops, and the chats that it works on end as errors. */
  resetEnvironment(): Promise<void> {
    return this.#environment.teardown();
  }

  async shutdown(): Promise<void> {
    try {
      await this.#environment.teardown();
    } finally {
      this.#sessions.clearStreamingWrites();
    }
  }

  #findSessions(): void {
    const { options, chatToSession } = this.context;
    for (const { id } of this.#localChats()) {
      const sessionId = options.store.sessionIdOf(id);
      if (sessionId !== null) chatToSession.set(id, sessionId);
    }
  }

  #localChats(): readonly ChatRecord[] {
    return this.listChats().filter(isLocal);
  }
}

function isLocal({ settings }: ChatRecord): boolean {
  return executionTargetOf(settings).kind === 'local';
}
