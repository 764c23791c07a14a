/**
 * Changes the settings of chats at any time. A chat at work goes on: its agent hears of the change, or
 * the task pauses until the environment that it now needs is there.
 */
import type { ReconfiguringPhase } from '../../../../domain/agent/agent-events.ts';
import { RESTART_NOTE, SETTINGS_NOTE } from '../../../../domain/agent/agent-notes.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isBusy, isListed } from '../../../../domain/chats/chat-rules.ts';
import { executionTargetOf, type TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { AgentContext, StopMark } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { settingsKey, sharedPolicyKey } from '../environment/settings-keys.ts';
import type { InChatOrder } from '../sessions/agent-sessions.ts';
import type { AgentTurns } from '../turns/agent-turns.ts';
import type { TurnServices } from '../turns/turn-services.ts';
import { grantedProjectFolder, withoutFolders } from './chat-folders.ts';

const ENVIRONMENT_CHANGES = 'Окружение задачи меняется';
const SETTINGS_APPLIED = `${SETTINGS_NOTE} Настройки применены. Продолжай исходную задачу с текущего места; выполняющиеся инструменты не перезапускай.`;
const GO_ON = `${RESTART_NOTE} Окружение задачи обновлено. Продолжи текущую задачу. Сначала проверь уже выполненные действия и созданные файлы; не повторяй завершённые операции. Предыдущие ограничения задачи и указания пользователя сохраняются.`;

/** Gives the settings to store, or refuses the change. */
export type PrepareSettings = (requested: TaskSettings) => TaskSettings | Promise<TaskSettings>;

export interface SettingsChangeServices extends TurnServices {
  readonly turns: Pick<AgentTurns, 'send' | 'stopTurn'>;
  /** What is sent to a chat and the changes of its settings never overtake each other. */
  readonly inChatOrder: InChatOrder;
}

interface Change {
  readonly chatId: string;
  /** Folders that the user has taken back since the change began: it must not bring them again. */
  readonly withdrawn: string[];
}

export class SettingsChanges {
  readonly #services: SettingsChangeServices;
  readonly #context: AgentContext;
  readonly #underWay = new Set<Change>();

  constructor(services: SettingsChangeServices) {
    this.#services = services;
    this.#context = services.context;
  }

  async update(
    chatId: string,
    requested: TaskSettings,
    prepare: PrepareSettings = settings => settings,
  ): Promise<void> {
    this.#context.assertLocalChat(chatId);
    if (executionTargetOf(requested).kind !== 'local') {
      throw new Error('execution-target-is-immutable');
    }
    await this.#services.inChatOrder(chatId, async () => {
      const change: Change = { chatId, withdrawn: [] };
      this.#underWay.add(change);
      try {
        const settings = await prepare(requested);
        await this.#assertIsolation(chatId, settings);
        await this.#apply(change, settings);
      } finally {
        this.#underWay.delete(change);
      }
    });
  }

  /** Changes that are under way leave the folder out. */
  withdraw(folder: string): void {
    for (const { withdrawn } of this.#underWay) withdrawn.push(folder);
  }

  /** A chat at work would be paused for an environment that this computer can't have. */
  async #assertIsolation(chatId: string, { isolation }: TaskSettings): Promise<void> {
    const isChanged = this.#context.chat(chatId)?.settings.isolation !== isolation;
    if (!isChanged || !this.#context.isChatBusy(chatId)) return;
    await this.#context.options.sandbox.assertAvailable(isolation);
  }

  async #apply(change: Change, settings: TaskSettings): Promise<void> {
    const { chatId } = change;
    const { reconfiguring, restarting, liveSettingsDirty, events } = this.#context;
    const chat = this.#context.chat(chatId);
    if (!chat) return;
    const isKnown = settingsKey(chat.settings) === settingsKey(settings);
    if (isKnown && !liveSettingsDirty.has(chatId)) return;
    if (!isBusy(chat.status) || !isListed(chat)) {
      // The next task brings up what it needs.
      this.#store(change, settings);
      return;
    }

    const { environment } = this.#services;
    const changed = { ...chat, ...chatSettings(chat, settings) };
    environment.assertEnvironmentFor(changed);
    const mark = this.#context.stopMark(chatId);
    const { env } = this.#context;
    const fits =
      env?.key === environment.keyOf(settings, grantedProjectFolder(changed)) &&
      environment.hasModel(env, settings);
    // What no other chat shares may change while they begin to work.
    const isShared = fits && sharedPolicyKey(env.settings) === sharedPolicyKey(settings);
    if (!isShared) reconfiguring.add(chatId);
    try {
      if (fits) {
        this.#store(change, settings);
        await this.#applyLive(chatId, env, mark);
      } else {
        restarting.add(chatId);
        await this.#restart(change, settings, mark);
      }
    } finally {
      reconfiguring.delete(chatId);
      restarting.delete(chatId);
      events.emit({ type: 'chat.reconfiguring', chatId, phase: null });
    }
  }

  /** Null when the chat was put away, or is gone. */
  #store({ chatId, withdrawn }: Change, requested: TaskSettings): TaskSettings | null {
    const chat = this.#context.chat(chatId);
    if (!chat || !isListed(chat)) return null;
    const settings = withoutFolders(requested, withdrawn);
    this.#context.patchChat(chatId, chatSettings(chat, settings));
    // The user's answers were given under the earlier settings.
    forgetAnswers(this.#context, chatId);
    return settings;
  }

  /** The agent works on and hears of its new settings. */
  async #applyLive(chatId: string, env: RunningEnvironment, mark: StopMark): Promise<void> {
    const { environment, prompt, approvals } = this.#services;
    const { liveSettingsDirty } = this.#context;
    const chatAtWork = () => {
      const chat = this.#context.chat(chatId);
      return chat && isBusy(chat.status) && this.#context.isCurrent(env, mark) ? chat : null;
    };
    const stored = this.#context.chat(chatId);
    if (!stored) return;
    liveSettingsDirty.add(chatId);
    await environment.applyLive(env, stored.settings, chatId);
    if (!this.#context.isCurrent(env, mark)) return;
    await approvals.refreshPermissions(chatId);

    const sessionID = this.#context.chatToSession.get(chatId);
    if (sessionID !== undefined && chatAtWork()) {
      const directory = await prompt.directoryOf(env, chatId);
      const chat = chatAtWork();
      if (!chat) return;
      const system = await prompt.systemPromptFor(chat, directory);
      if (!chatAtWork()) return;
      const { error } = await env.runtime.client.session
        .prompt({
          sessionID,
          directory,
          ...prompt.promptSettings(chat),
          system,
          noReply: true,
          parts: [{ type: 'text', synthetic: true, text: SETTINGS_APPLIED }],
        })
        .catch((error: unknown) => ({ error }));
      if (error) throw new Error('agent-settings-apply-failed', { cause: error });
    }
    liveSettingsDirty.delete(chatId);
  }

  /** The task pauses until its new environment is there. */
  async #restart(change: Change, requested: TaskSettings, mark: StopMark): Promise<void> {
    const { chatId } = change;
    const { turns, environment, sessions } = this.#services;
    const tell = (phase: ReconfiguringPhase) =>
      this.#context.events.emit({ type: 'chat.reconfiguring', chatId, phase });
    tell('stopping');
    if (this.#context.env) await turns.stopTurn(chatId, ENVIRONMENT_CHANGES, true);
    try {
      const settings = this.#store(change, requested);
      if (!settings || !this.#context.unstopped(mark)) return;
      tell('starting');
      await environment.ensure(settings, chatId);
    } catch (error) {
      sessions.failTurn(chatId);
      throw error;
    }
    if (!this.#context.unstopped(mark)) return;
    tell('resuming');
    await turns.send(chatId, GO_ON, [], true);
  }
}

export function forgetAnswers({ sessions }: AgentContext, chatId: string): void {
  for (const state of sessions.values()) if (state.chatId === chatId) state.remembered.clear();
}

function chatSettings(
  { folder }: ChatRecord,
  settings: TaskSettings,
): Pick<ChatRecord, 'settings' | 'folder'> {
  return { settings, folder: settings.folders[0]?.path ?? folder };
}
