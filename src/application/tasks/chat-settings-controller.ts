/**
 * Changes what a task runs with. The draft's settings stay in the window until its first message;
 * those of a chat are shown at once and sent to the main process, whose word is the last.
 */
import type { AgentEvent } from '../../domain/agent/agent-events.ts';
import { isPlanMode, PLAN_AGENT } from '../../domain/agent/agents.ts';
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { mergeProjectHomes } from '../../domain/projects/projects.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import { equal } from '../../shared/unknown-values.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { applyRecordChanges } from '../app/record-changes.ts';
import { chatById } from '../chats/stored-chats.ts';
import { confirmHostAccessCompat } from '../settings/confirm-host-access.ts';
import { type TaskSettingsChange, withChange } from './settings-change.ts';
import { runsLocally } from './task-places.ts';

export interface ChatSettingsDeps
  extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'patchSettings'> {
  /** Sends to the open chat, and leaves what the user has typed there alone. */
  sendKeepingDraft(text: string): Promise<unknown>;
  /** The list with the chats that are being made, of which the main process knows nothing yet. */
  retainCreations(chats: readonly ChatRecord[]): readonly ChatRecord[];
  /** The main process has not made the chat: its start will take the settings along. */
  isUnmade(chatId: string): boolean;
  draftModelPicked(): void;
}

export interface UpdateOptions {
  /** The caller shows the main process's refusal itself. */
  readonly rejectOnError?: boolean;
}

interface ApplyOptions extends UpdateOptions {
  readonly hostSelection?: string;
  /** The plan that the change is made for: every other change calls it off. */
  readonly plan?: symbol;
}

export class ChatSettingsController {
  readonly #core: ChatSettingsDeps;
  /** The newest settings sent for each chat, until they are answered. */
  readonly #pending = new Map<string, TaskSettings>();
  readonly #planExecutions = new Map<string, symbol>();
  /** What was told while the list is being read; null for a chat that was removed. */
  #reloading: Map<string, ChatRecord | null> | null = null;
  #disposed = false;

  constructor(core: ChatSettingsDeps) {
    this.#core = core;
  }

  /** Those of the open chat, else those of the draft. */
  taskSettings(): TaskSettings {
    const { activeChatId, draftSettings } = this.#core.store.get();
    return this.#chat(activeChatId)?.settings ?? draftSettings;
  }

  /** Without `chatId` for the task that is shown; null is the draft. Answers whether it took effect. */
  async updateTaskSettings(
    change: TaskSettingsChange,
    chatId: string | null = this.#core.store.get().activeChatId,
    options: UpdateOptions = {},
  ): Promise<boolean> {
    if (this.#disposed) return false;
    if (chatId === null) {
      this.#changeDraft(change);
      return true;
    }
    const settings = this.#chat(chatId)?.settings;
    if (!settings) return false;
    if (!leavesIsolation(settings, change)) return this.#apply(chatId, change, options);
    const { ports, toasts } = this.#core;
    const hostSelection = crypto.randomUUID();
    const consent = await toasts.guarded(
      confirmHostAccessCompat(ports.sandbox, `chat:${chatId}:${hostSelection}`),
      false,
    );
    if (!consent) return false;
    return this.#apply(
      chatId,
      change,
      consent === 'scoped' ? { ...options, hostSelection } : options,
    );
  }

  async togglePlanMode(): Promise<void> {
    const isPlanning = isPlanMode(this.taskSettings());
    await this.updateTaskSettings({ agent: isPlanning ? undefined : PLAN_AGENT });
  }

  /** Leaves plan mode and then sends the text, unless the user has turned to something else. */
  async executePlan(chatId: string, text: string): Promise<void> {
    if (this.#disposed) return;
    const plan = Symbol('plan');
    const isCurrent = () => this.#planExecutions.get(chatId) === plan;
    this.#planExecutions.set(chatId, plan);
    try {
      const applied = await this.#apply(chatId, { agent: undefined }, { plan });
      const isShown = this.#core.store.get().activeChatId === chatId && this.#chat(chatId);
      if (applied && isCurrent() && isShown) await this.#core.sendKeepingDraft(text);
    } finally {
      if (isCurrent()) this.#planExecutions.delete(chatId);
    }
  }

  /** A record that left the main process before the change got there must not take it back. */
  withPending(chat: ChatRecord): ChatRecord {
    const settings = this.#pending.get(chat.id);
    return settings ? { ...chat, settings } : chat;
  }

  /** Takes note of what the main process tells of chats, and gives the event as it is to be shown. */
  observe(event: AgentEvent): AgentEvent {
    switch (event.type) {
      case 'chats.reset':
        // This list is newer than the one that is being read.
        this.#reloading = null;
        return { ...event, chats: event.chats.map(chat => this.withPending(chat)) };
      case 'chat.updated':
        this.#reloading?.set(event.chat.id, event.chat);
        return { ...event, chat: this.withPending(event.chat) };
      case 'chat.removed':
        this.forget(event.chatId);
        return event;
      default:
        return event;
    }
  }

  forget(chatId: string): void {
    this.#pending.delete(chatId);
    this.#planExecutions.delete(chatId);
    this.#reloading?.set(chatId, null);
  }

  async reloadChats(): Promise<void> {
    if (this.#disposed) return;
    const { ports, store, toasts, retainCreations } = this.#core;
    const changes = new Map<string, ChatRecord | null>();
    this.#reloading = changes;
    try {
      const listed = await ports.agent.listChats();
      if (this.#reloading !== changes) return;
      const chats = retainCreations(applyRecordChanges(listed, changes));
      store.patch({ chats: chats.map(chat => this.withPending(chat)), chatsRead: true });
    } catch (error) {
      if (this.#reloading === changes) toasts.report(error);
    } finally {
      if (this.#reloading === changes) this.#reloading = null;
    }
  }

  /** The main process moves projects to servers by itself. */
  async reloadProjectHomes(): Promise<void> {
    const { ports, store, toasts, patchSettings } = this.#core;
    try {
      const reported = (await ports.settings.load())?.projects;
      if (this.#disposed || !reported) return;
      const own = store.get().settings.projects;
      const projects = mergeProjectHomes(own, reported);
      if (!equal(projects, own)) patchSettings({ projects });
    } catch (error) {
      if (!this.#disposed) toasts.report(error);
    }
  }

  dispose(): void {
    this.#disposed = true;
    this.#pending.clear();
    this.#planExecutions.clear();
    this.#reloading = null;
  }

  #chat(chatId: string | null): ChatRecord | undefined {
    return chatById(this.#core.store.get(), chatId);
  }

  #changeDraft(change: TaskSettingsChange): void {
    if (change.modelId !== undefined) this.#core.draftModelPicked();
    this.#core.store.patch(({ draftSettings }) => ({
      draftSettings: withChange(draftSettings, change),
    }));
  }

  async #apply(
    chatId: string,
    change: TaskSettingsChange,
    options: ApplyOptions,
  ): Promise<boolean> {
    if (this.#planExecutions.get(chatId) !== options.plan) this.#planExecutions.delete(chatId);
    const chat = this.#chat(chatId);
    if (this.#disposed || !chat) return false;
    const { ports, store, toasts, isUnmade } = this.#core;
    const settings = withChange(chat.settings, change);
    const isNewest = () => this.#pending.get(chatId) === settings;
    this.#pending.set(chatId, settings);
    store.patch(({ chats }) => ({
      chats: chats.map(each => (each.id === chatId ? this.withPending(each) : each)),
    }));
    try {
      const selection = options.hostSelection ? ([options.hostSelection] as const) : ([] as const);
      if (!isUnmade(chatId)) await ports.agent.updateSettings(chatId, settings, ...selection);
    } catch (error) {
      if (!isNewest()) return false;
      this.#pending.delete(chatId);
      await this.reloadChats();
      if (options.rejectOnError) throw error;
      toasts.report(error);
      return false;
    }
    if (isNewest()) this.#pending.delete(chatId);
    if (change.folders && !runsLocally(settings.executionTarget)) {
      await this.reloadChats();
      await this.reloadProjectHomes();
    }
    return !this.#disposed;
  }
}

/** Servers isolate tasks themselves, whatever their settings say. */
function leavesIsolation(settings: TaskSettings, change: TaskSettingsChange): boolean {
  const { isolation, executionTarget } = withChange(settings, change);
  return isolation === 'none' && settings.isolation !== 'none' && runsLocally(executionTarget);
}
