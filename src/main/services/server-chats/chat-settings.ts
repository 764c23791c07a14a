/**
 * Changes the settings of chats on servers. What a task may do stands in the session on its server:
 * a change of that counts only once the server has confirmed it.
 */
import { randomBytes } from 'node:crypto';
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { serverTaskSettings } from '../../../domain/servers/server-tasks.ts';
import {
  type ApprovalMode,
  executionTargetOf,
  type PermissionRule,
  type TaskSettings,
} from '../../../domain/tasks/task-settings.ts';
import { canonicalJson } from '../../../shared/canonical-json.ts';
import { digestOf } from '../../../shared/node/digest.ts';
import type { RemoteConnections } from '../servers/connections/remote-connections.ts';
import type { RemoteAgentAuthority } from './agent-authority.ts';
import type { RemoteAgentJournal } from './agent-journal.ts';
import { replyTo } from './engine-answers.ts';
import type { InputCopy } from './journal-records.ts';
import type { RemotePromptConfig } from './prompt/remote-prompt-config.ts';
import {
  asksOutsideInAuto,
  effectivePolicyMatches,
  remotePermissionRules,
  taskPolicyMatches,
} from './prompt/task-policy.ts';

export interface ChatSettingsServices {
  readonly state: Pick<RemoteAgentJournal, 'inputCopies' | 'setInputCopy' | 'commitSettings'>;
  readonly authority: RemoteAgentAuthority;
  readonly connections: Pick<RemoteConnections, 'get'>;
  readonly prompts: Pick<RemotePromptConfig, 'options' | 'policy' | 'profile' | 'upgradePolicy'>;
  /** Copies the task's local folders to the server, once for each request. */
  readonly prepareProject?:
    | ((settings: TaskSettings, requestId: string) => Promise<TaskSettings>)
    | undefined;
  /** Runs when the earlier operations of the chat have ended. */
  ordered<T>(chatId: string, operation: () => Promise<T>): Promise<T>;
  patch(chatId: string, changes: Partial<ChatRecord>): void;
  emit(event: AgentEvent): void;
}

export class ServerChatSettings {
  readonly #services: ChatSettingsServices;

  constructor(services: ChatSettingsServices) {
    this.#services = services;
  }

  /** `replacesPolicy`: the user agrees that what the session may do is replaced, whatever it was. */
  update(chatId: string, settings: TaskSettings, replacesPolicy = false): Promise<void> {
    return this.#services.ordered(chatId, async () => {
      const copy = this.#inputCopy(chatId, settings);
      await this.#update(chatId, settings, replacesPolicy, copy);
    });
  }

  async applyPolicy(chatId: string, approvals: ApprovalMode): Promise<void> {
    const { settings } = this.#services.authority.chat(chatId);
    await this.update(chatId, { ...settings, approvals }, true);
  }

  /** Whether the rules of a session are the task's own, in any form in which we have written them. */
  policyMatches(permission: readonly unknown[], settings: TaskSettings): boolean {
    const profile = this.#services.prompts.profile(settings);
    return (
      effectivePolicyMatches(permission, remotePermissionRules(settings, profile)) ||
      effectivePolicyMatches(permission, remotePermissionRules(settings, profile, 'earlier')) ||
      asksOutsideInAuto(permission, settings, profile) ||
      (!profile && taskPolicyMatches(permission, settings))
    );
  }

  /** The session was just found to have the task's own policy. */
  policySeen(chatId: string, permission: readonly unknown[], settings: TaskSettings): void {
    this.#services.prompts.upgradePolicy(chatId, permission, settings);
  }

  /** The user's own rules for the task, and before them those of the agent that leads it. */
  permissionRules(settings: TaskSettings): readonly PermissionRule[] {
    const profile = this.#services.prompts.profile(settings);
    return [...(profile?.permissionRules ?? []), ...(settings.permissionRules ?? [])];
  }

  async #update(
    chatId: string,
    requested: TaskSettings,
    replacesPolicy: boolean,
    copy: InputCopy | undefined,
  ): Promise<void> {
    const { authority, connections, prompts, prepareProject, patch } = this.#services;
    const { binding, client } = await authority.context(chatId);
    const { settings: before } = this.#assertCanChange(chatId, requested);
    const prepared =
      copy && prepareProject ? await prepareProject(requested, copy.requestId) : requested;
    authority.assertCurrent(binding);
    assertServerOffers(prepared, before, connections.get(binding.connectionId));
    const settings = { ...prepared, folders: [] };
    // Whatever the server can't do for the task shows here, before anything is changed.
    await prompts.options(chatId, settings);
    authority.assertCurrent(binding);
    const { remotePolicy } = this.#assertCanChange(chatId, requested);

    if (!replacesPolicy && !changesPolicy(settings, before)) {
      return this.#commit(chatId, { settings });
    }
    if (!replacesPolicy && remotePolicy !== 'verified') {
      throw new VerdalError('remote-explicit-server-policy-replacement-required');
    }
    const policy = prompts.policy(settings);
    authority.policyChanged(chatId);
    patch(chatId, { remotePolicy: 'server' });
    const { sessionId: sessionID, directory } = binding;
    const permission = [...policy];
    const { data } = await replyTo(client.v2.session.update({ sessionID, directory, permission }));
    authority.assertCurrent(binding);
    if (!data) throw new VerdalError('remote-policy-update-outcome-unknown');
    if (!effectivePolicyMatches(data.permission ?? [], policy)) {
      throw new VerdalError('remote-policy-update-not-confirmed');
    }
    this.#commit(chatId, { settings, remotePolicy: 'verified' });
  }

  #assertCanChange(chatId: string, settings: TaskSettings): ChatRecord {
    const chat = this.#services.authority.chat(chatId);
    const { settings: before } = chat;
    const isSameProject =
      (settings.projectId ?? null) === (before.projectId ?? null) &&
      settings.projectPath === before.projectPath;
    if (!isSameProject) throw new VerdalError('project-home-is-immutable');
    if (!isSame(executionTargetOf(settings), executionTargetOf(before))) {
      throw new VerdalError('execution-target-is-immutable');
    }
    if (isBusy(chat.status)) throw new VerdalError('remote-settings-require-idle-session');
    return chat;
  }

  /** The same folders are copied under the same request, however often the change is tried. */
  #inputCopy(chatId: string, { folders }: TaskSettings): InputCopy | undefined {
    const { state, prepareProject } = this.#services;
    if (folders.length === 0 || !prepareProject) return undefined;
    const fingerprint = digestOf(folders);
    const held = state.inputCopies.get(chatId);
    if (held?.fingerprint === fingerprint) return held;
    const copy = { fingerprint, requestId: `inputs_${randomBytes(16).toString('hex')}` };
    state.setInputCopy(chatId, copy);
    return copy;
  }

  #commit(chatId: string, changes: Partial<ChatRecord>): void {
    const { authority, state, emit } = this.#services;
    authority.policyChanged(chatId);
    const chat = { ...authority.chat(chatId), ...changes, updatedAt: Date.now() };
    state.commitSettings(chat, authority.binding(chatId).sessionId);
    emit({ type: 'chat.updated', chat });
  }
}

/** What the chat had before it may keep, even where the server doesn't offer it. */
function assertServerOffers(
  settings: TaskSettings,
  before: TaskSettings,
  server: Parameters<typeof serverTaskSettings>[1],
): void {
  const offered = serverTaskSettings(settings, server);
  if (!isSame(settings.network, before.network) && !isSame(settings.network, offered.network)) {
    throw new VerdalError('remote-network-policy-unavailable');
  }
  if (settings.isolation !== before.isolation && settings.isolation !== offered.isolation) {
    throw new VerdalError('remote-isolation-policy-unavailable');
  }
  if (settings.folders.length > 0) throw new VerdalError('remote-local-folder-grants-unavailable');
}

function changesPolicy(settings: TaskSettings, before: TaskSettings): boolean {
  return !(['approvals', 'agent', 'tools', 'permissionRules'] as const).every(field =>
    isSame(settings[field], before[field]),
  );
}

function isSame(one: unknown, other: unknown): boolean {
  return canonicalJson(one) === canonicalJson(other);
}
