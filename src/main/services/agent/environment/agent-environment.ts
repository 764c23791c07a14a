/** The one environment in which the chats of this computer work: who may have it, its start and its end. */
import { dirname } from 'node:path';
import type { RouterModel } from '../../../../domain/account/router-records.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { usableModelById } from '../../../../domain/models/model-choice.ts';
import { executionTargetOf, type TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { LanguageServerInventory } from '../../opencode/language-servers/language-server-inventory.ts';
import { languageServerRoots } from '../../opencode/language-servers/language-server-roots.ts';
import type { AgentContext } from '../agent-context.ts';
import { grantedProjectFolder, memoryScopes } from '../chats/chat-folders.ts';
import type { AgentEvents } from '../events/agent-events.ts';
import { pumpEvents } from '../events/event-pump.ts';
import type { AgentApprovals } from '../permissions/agent-approvals.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import { loadEngineFolder } from './engine-folder.ts';
import { EnvironmentEnd } from './environment-end.ts';
import { environmentKey } from './environment-key.ts';
import { LiveChanges } from './live-changes.ts';
import type { RunningEnvironment } from './running-environment.ts';
import { EnvironmentBusyError } from './running-environment.ts';
import { sharedPolicyKey } from './settings-keys.ts';
import { startEnvironment } from './start-environment.ts';
import { DOCUMENTS_SERVER } from './task-tool-servers.ts';

const START_CANCELLED = 'agent-environment-start-cancelled';
const NO_DOCUMENTS = 'documents: cannot add the documents server live';

/** An environment that is coming up. */
interface Start {
  readonly key: string;
  readonly settings: TaskSettings;
  readonly abort: AbortController;
  readonly result: Promise<RunningEnvironment>;
}

export interface IdleSession {
  readonly env: RunningEnvironment;
  readonly sid: string;
  /** The chat's folder, as the engine sees it. */
  readonly directory: string;
}

export class AgentEnvironment {
  readonly #context: AgentContext;
  readonly #prompt: Pick<AgentPrompt, 'directoryOf'>;
  readonly #sessions: AgentSessions;
  readonly #events: AgentEvents;
  readonly #live: LiveChanges;
  readonly #end: EnvironmentEnd;
  readonly #inventory: LanguageServerInventory;
  readonly #teardowns = new OperationEpochs<'environment'>(START_CANCELLED);
  /** Somebody waits for an environment with them. */
  readonly #awaited = new Set<{ readonly settings: TaskSettings }>();
  #starting: Start | null = null;

  constructor(
    context: AgentContext,
    prompt: Pick<AgentPrompt, 'directoryOf'>,
    sessions: AgentSessions,
    approvals: Pick<AgentApprovals, 'cancelHostApprovals'>,
    events: AgentEvents,
  ) {
    this.#context = context;
    this.#prompt = prompt;
    this.#sessions = sessions;
    this.#events = events;
    this.#end = new EnvironmentEnd(context, sessions, approvals);
    this.#live = new LiveChanges(context, prompt, () => this.#end.stopCurrent());
    const { documents, workRoot } = context.options;
    this.#inventory = new LanguageServerInventory(languageServerRoots(dirname(workRoot)).host);
    documents?.subscribe(({ kind }) => kind === 'ready' && this.#addLateDocuments());
  }

  /** Tasks with equal keys can share an environment. */
  keyOf(settings: TaskSettings, project: string | null): string {
    return environmentKey(this.#context.options, settings, project);
  }

  /** False when a new environment would know the task's model, and this one does not. */
  hasModel({ configInput }: RunningEnvironment, { modelId }: TaskSettings): boolean {
    const isUsable = (models: readonly RouterModel[]) => usableModelById(models, modelId) !== null;
    return isUsable(configInput.models) || !isUsable(this.#context.options.models());
  }

  /** Throws when the chat would take the environment from another one that works in it. */
  assertEnvironmentFor(chat: ChatRecord): void {
    const { env, reconfiguring } = this.#context;
    const { id, settings } = chat;
    if (executionTargetOf(settings).kind !== 'local') throw new Error('remote-adapter-required');
    if ([...reconfiguring].some(other => other !== id)) throw new EnvironmentBusyError();
    const current = env ?? this.#starting;
    if (!current || (this.#fits(current, chat) && (!env || this.hasModel(env, settings)))) return;
    if (this.#context.othersBusy(id)) throw new EnvironmentBusyError();
  }

  /** The environment for these settings, started when need be. */
  async ensure(settings: TaskSettings, forChat?: string): Promise<RunningEnvironment> {
    const awaited = { settings };
    this.#awaited.add(awaited);
    try {
      return await this.#environmentFor(settings, forChat);
    } finally {
      this.#awaited.delete(awaited);
    }
  }

  /** Of environments that are still to come. */
  awaitedSettings(): readonly TaskSettings[] {
    return [...this.#awaited].map(({ settings }) => settings);
  }

  async #environmentFor(settings: TaskSettings, forChat?: string): Promise<RunningEnvironment> {
    const assertWanted = this.#teardowns.capture('environment');
    const chatId = forChat ?? null;
    const chat = chatId === null ? null : this.#context.chat(chatId);
    const key = this.keyOf(settings, chat && grantedProjectFolder(chat));
    let env = await this.#reuse(key, settings, chatId);
    assertWanted();
    while (!env && this.#starting) {
      // Whoever has asked for that start hears of its failure.
      await this.#starting.result.catch(() => {});
      env = await this.#reuse(key, settings, chatId);
      assertWanted();
    }
    return env ?? this.#start(key, settings, chatId);
  }

  /** For operations on the chat's session that must not meet a running turn. */
  async idleSession(chatId: string): Promise<IdleSession> {
    const chat = this.#context.chat(chatId);
    if (!chat) throw new Error('unknown chat');
    this.#assertIdle(chatId);
    const sid = this.#context.chatToSession.get(chatId);
    if (sid === undefined) throw new Error('the chat has no session yet');
    this.assertEnvironmentFor(chat);
    const env = await this.ensure(chat.settings, chatId);
    const directory = await this.#prompt.directoryOf(env, chatId);
    await loadEngineFolder(this.#context, env, directory);
    this.#assertIdle(chatId);
    return { env, sid, directory };
  }

  isStarting(): boolean {
    return this.#starting !== null;
  }

  /** Ends the environment, also one that is still starting. The chat to keep doesn't fail with it. */
  async teardown(keep?: string): Promise<void> {
    this.#teardowns.advance('environment');
    const starting = this.#starting;
    starting?.abort.abort(new Error(START_CANCELLED));
    if (!this.#context.env) await starting?.result.catch(() => {});
    await this.#end.stopCurrent(keep);
  }

  /** Which language servers this computer has. */
  languageInventory(): LanguageServerInventory {
    return this.#inventory;
  }

  /** Lets a running environment follow other settings. */
  applyLive(env: RunningEnvironment, settings: TaskSettings, chatId?: string): Promise<void> {
    const change = { settings, chatId: chatId ?? null, optionalTools: false };
    return this.#live.apply(env, change);
  }

  /** Takes a connector's tools from all chats, as long as that is still wanted. */
  disconnectConnector(connectorId: string, stillRequested = () => true): Promise<void> {
    return this.#live.disconnectConnector(connectorId, stillRequested);
  }

  #assertIdle(chatId: string): void {
    if (this.#context.isChatBusy(chatId)) throw new Error('the agent is still answering');
  }

  #fits({ key, settings }: Pick<Start, 'key' | 'settings'>, chat: ChatRecord): boolean {
    return (
      key === this.keyOf(chat.settings, grantedProjectFolder(chat)) &&
      sharedPolicyKey(settings) === sharedPolicyKey(chat.settings)
    );
  }

  /** The running environment, once it follows the settings; null when they need another one. */
  async #reuse(
    key: string,
    settings: TaskSettings,
    chatId: string | null,
  ): Promise<RunningEnvironment | null> {
    const { env } = this.#context;
    if (env?.key !== key || !this.hasModel(env, settings)) return null;
    // Another chat may have begun to work while this one waited.
    const isShared = sharedPolicyKey(env.settings) === sharedPolicyKey(settings);
    if (!isShared && this.#context.othersBusy(chatId)) throw new EnvironmentBusyError();
    await this.#live.apply(env, { settings, chatId, optionalTools: true });
    this.#context.assertCurrent(env);
    return env;
  }

  #start(key: string, settings: TaskSettings, chatId: string | null): Promise<RunningEnvironment> {
    const abort = new AbortController();
    const result = this.#bringUp(key, settings, chatId, abort.signal);
    const start = { key, settings, abort, result };
    this.#starting = start;
    const forget = () => {
      if (this.#starting === start) this.#starting = null;
    };
    result.then(forget, forget);
    return result;
  }

  async #bringUp(
    key: string,
    settings: TaskSettings,
    chatId: string | null,
    signal: AbortSignal,
  ): Promise<RunningEnvironment> {
    const { options, env: earlier } = this.#context;
    if (earlier && this.#context.othersBusy(chatId)) throw new EnvironmentBusyError();
    await this.#end.stopCurrent(chatId ?? undefined);
    signal.throwIfAborted();
    const env = await startEnvironment(options, {
      key,
      settings,
      scopes: memoryScopes(chatId === null ? null : this.#context.chat(chatId)),
      isInstalled: this.#inventory.installed,
      signal,
      leaveBehind: stop => this.#end.leaveBehind(stop),
    });
    this.#context.env = env;
    this.#observeExit(env);
    if (signal.aborted) await this.#end.stopCurrent();
    signal.throwIfAborted();

    void this.#context.quiet('pending session deletes', this.#sessions.drainPendingDeletes(env));
    const services = { context: this.#context, sessions: this.#sessions, events: this.#events };
    void this.#context.quiet('event stream', pumpEvents(env, services));
    if (!env.mcp[DOCUMENTS_SERVER] && options.documents?.current()) {
      await this.#context.quiet(NO_DOCUMENTS, this.#live.registerDocuments(env, chatId));
      signal.throwIfAborted();
      this.#context.assertCurrent(env);
    }
    return env;
  }

  #observeExit(env: RunningEnvironment): void {
    const drop = async (code: number | null) => {
      if (!this.#context.isCurrent(env)) return;
      this.#context.options.log(`engine exited (${code}); environment dropped`);
      await this.#context.quiet('environment teardown', this.teardown());
    };
    void env.runtime.exited.then(drop);
  }

  #addLateDocuments(): void {
    const { env } = this.#context;
    if (!env || env.driver.capabilities.level === 'vm') return;
    void this.#context.quiet(NO_DOCUMENTS, this.#live.registerDocumentsForAll(env));
  }
}
