/** Tells the engine of a server how a task is meant to run, and sees to it that the engine can. */
import { z } from 'zod';
import {
  type AgentMentionPart,
  agentMentionParts,
  agentMentionsAllowed,
} from '../../../../domain/agent/agent-mentions.ts';
import {
  agentOf,
  customAgentKey,
  DEFAULT_AGENT,
  NO_AGENTS,
  PLAN_AGENT,
} from '../../../../domain/agent/agents.ts';
import { isBusy } from '../../../../domain/chats/chat-rules.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteModelEntry } from '../../../../domain/servers/environments.ts';
import { serverModelFor } from '../../../../domain/servers/server-tasks.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import { reasoningEffortFor, subagentsOf } from '../../../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { loadFolder } from '../../opencode/runtime/load-folder.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteAgentAuthority } from '../agent-authority.ts';
import type { RemoteAgentJournal } from '../agent-journal.ts';
import type { RemoteBinding } from '../journal-records.ts';
import { remoteAgentDefinition } from '../managed-options/agent-definition.ts';
import { ManagedRemoteOptions } from '../managed-options/managed-remote-options.ts';
import {
  type OutboxPromptOptions,
  type PromptOptions,
  remotePromptOptions,
} from './prompt-options.ts';
import { type PrepareSkills, remoteSystemText } from './system-text.ts';
import { policyNeedsUpgrade, remotePermissionRules, type SessionRule } from './task-policy.ts';
import { assertToolServers } from './tool-servers.ts';

const agentsSchema = z.array(z.looseObject({ name: z.string().min(1).max(128) })).max(1000);

export interface PromptConfigCore {
  readonly store: Pick<Store, 'getChat'>;
  readonly state: Pick<RemoteAgentJournal, 'bindings'>;
  readonly connections: Pick<
    RemoteConnections,
    'get' | 'models' | 'capabilities' | 'directControl'
  >;
  readonly authority: Pick<RemoteAgentAuthority, 'context' | 'binding' | 'chat' | 'assertCurrent'>;
  /** Whether tasks of local projects can be prepared for servers. */
  readonly projectPrepared: () => boolean;
  /** Writes the rules of the settings into the session, also when the settings stay as they are. */
  readonly updateSettings: (
    chatId: string,
    settings: TaskSettings,
    replacePolicy: boolean,
  ) => Promise<unknown>;
  readonly log: (line: string) => void;
}

export class RemotePromptConfig {
  readonly managedOptions = new ManagedRemoteOptions();
  /** The agents that the user made. */
  customAgents: (() => readonly AgentProfile[]) | undefined;
  globalInstructions: (() => Promise<string>) | undefined;
  prepareSkills: PrepareSkills | undefined;
  readonly #core: PromptConfigCore;
  /** The chats whose session got the present form of their policy since the start. */
  readonly #upgraded = new Set<string>();

  constructor(core: PromptConfigCore) {
    this.#core = core;
  }

  agents(): readonly AgentProfile[] {
    return this.customAgents?.() ?? NO_AGENTS;
  }

  /** The agent of the user's that the settings name, if they do. */
  profile(settings: TaskSettings): AgentProfile | undefined {
    const agent = agentOf(settings);
    return this.agents().find(({ id }) => customAgentKey(id) === agent);
  }

  policy(settings: TaskSettings): readonly SessionRule[] {
    return remotePermissionRules(settings, this.profile(settings));
  }

  selectedModelId(settings: TaskSettings): string {
    return this.profile(settings)?.modelId ?? settings.modelId;
  }

  /** New settings can be tried before they apply. */
  async options(chatId: string, tried?: TaskSettings): Promise<PromptOptions> {
    const { authority, connections } = this.#core;
    const settings = tried ?? authority.chat(chatId).settings;
    const { binding, client } = await authority.context(chatId);
    const profile = this.profile(settings);
    const leading = profile?.use === 'subagent' ? undefined : profile;
    const [models, agentNames, system] = await Promise.all([
      connections.models(binding.connectionId, binding.directory),
      agentNamesOf(client, binding.directory),
      remoteSystemText(
        {
          connections,
          globalInstructions: this.globalInstructions,
          prepareSkills: this.prepareSkills,
          hasProject: this.#core.projectPrepared(),
          log: this.#core.log,
        },
        binding,
        settings,
        leading,
      ),
      loadFolder(client.v2, binding.directory),
    ]);
    authority.assertCurrent(binding);
    const model = serverModelFor(models, this.selectedModelId(settings));
    if (!model) throw new VerdalError('remote-model-unavailable');

    const defined = this.agents().filter(
      agent => agent.use !== 'primary' || (agent === leading && needsDefinition(agent)),
    );
    const names = await this.#prepare(
      binding,
      client,
      this.nativeProfiles(defined, models, { skipUnavailable: true }),
      settings.languageTools,
    );
    const isAdjusted = !tried && (await this.#adjustSubagents(binding, client, settings));
    // What the engine has just learnt made it forget what it had loaded.
    if (names.size > 0 || settings.languageTools || isAdjusted) {
      await loadFolder(client.v2, binding.directory);
    }
    // Connectors are handed to the engine as it works now: a change of its configuration loses them.
    await assertToolServers(connections, binding, client, settings.tools);
    authority.assertCurrent(binding);

    const stoodFor = leading?.canEdit === false ? PLAN_AGENT : DEFAULT_AGENT;
    const base = leading ? { ...settings, agent: stoodFor } : settings;
    const agent = leading && names.get(customAgentKey(leading.id));
    const variant =
      leading?.reasoningEffort && model.info
        ? reasoningEffortFor(model.info, leading.reasoningEffort)
        : null;
    return {
      ...remotePromptOptions(base, model.info, agentNames),
      ...(agent && { agent }),
      ...(leading?.modelId && {
        model: { providerID: model.providerId, modelID: model.modelId },
      }),
      ...(variant && { variant }),
      permission: this.policy(settings),
      system,
    };
  }

  /** For a message that the outbox of a managed server will give to the engine. */
  async managed(chatId: string, text: string): Promise<OutboxPromptOptions> {
    const { authority, connections } = this.#core;
    const { parts, profiles } = this.#mentions(text, authority.chat(chatId).settings);
    if (parts.length === 0) return this.options(chatId);
    const { connectionId, directory } = authority.binding(chatId);
    const models = await connections.models(connectionId, directory);
    const native = this.nativeProfiles(profiles, models);
    const names = native.map(
      agent => [customAgentKey(agent.id), remoteAgentDefinition(agent).name] as const,
    );
    return { ...(await this.options(chatId)), agentParts: renamed(parts, new Map(names)) };
  }

  /** The agents that the text calls on, as the engine knows them: it has to learn of them first. */
  async mentionParts(
    chatId: string,
    text: string,
    models: readonly RemoteModelEntry[],
  ): Promise<readonly AgentMentionPart[]> {
    const { chat, binding, client } = await this.#core.authority.context(chatId);
    const { parts, profiles } = this.#mentions(text, chat.settings);
    if (profiles.length === 0) return parts;
    const native = this.nativeProfiles(profiles, models);
    return renamed(parts, await this.#prepare(binding, client, native));
  }

  /** With their models named as the engine does. */
  nativeProfiles(
    profiles: readonly AgentProfile[],
    models: readonly RemoteModelEntry[],
    { skipUnavailable = false } = {},
  ): readonly AgentProfile[] {
    return profiles.flatMap(profile => {
      if (profile.modelId === null) return [profile];
      const model = serverModelFor(models, profile.modelId);
      if (model) return [{ ...profile, modelId: `${model.providerId}/${model.modelId}` }];
      if (skipUnavailable) return [];
      throw new VerdalError('remote-model-unavailable');
    });
  }

  /** Whether another chat works in the same engine. */
  runtimeBusy(chatId: string, { connectionId, environmentId }: RemoteBinding): boolean {
    return [...this.#core.state.bindings.values()].some(other => {
      if (other.chatId === chatId || other.connectionId !== connectionId) return false;
      if (environmentId !== null && other.environmentId !== environmentId) return false;
      const chat = this.#core.store.getChat(other.chatId);
      return chat !== null && isBusy(chat.status);
    });
  }

  /** The rules are those that the session was just found to have: they are the task's own. */
  upgradePolicy(chatId: string, permission: readonly unknown[], settings: TaskSettings): void {
    if (this.#upgraded.has(chatId)) return;
    if (!policyNeedsUpgrade(permission, settings, this.profile(settings))) return;
    const chat = this.#core.store.getChat(chatId);
    if (!chat || isBusy(chat.status)) return;
    this.#upgraded.add(chatId);
    this.#core.updateSettings(chatId, chat.settings, true).catch((error: unknown) => {
      this.#upgraded.delete(chatId);
      this.#core.log(`remote: policy of ${chatId} not renewed: ${messageOf(error)}`);
    });
  }

  /** Fails where the task doesn't allow them. */
  #mentions(text: string, settings: TaskSettings) {
    const agents = this.agents();
    const parts = agentMentionParts(text, agents);
    if (!agentMentionsAllowed(parts, settings, this.profile(settings))) {
      throw new VerdalError('subagent-mentions-disabled');
    }
    const named = new Set(parts.map(({ name }) => name));
    return { parts, profiles: agents.filter(({ id }) => named.has(customAgentKey(id))) };
  }

  #prepare(
    binding: RemoteBinding,
    client: RemoteClients,
    profiles: readonly AgentProfile[],
    languageTools?: TaskSettings['languageTools'],
  ): Promise<ReadonlyMap<string, string>> {
    const { environmentId, directory } = binding;
    return this.managedOptions.prepare({
      ...this.#engineOf(binding, client),
      directory,
      profiles,
      languageTools,
      managed: environmentId !== null,
    });
  }

  async #adjustSubagents(
    binding: RemoteBinding,
    client: RemoteClients,
    settings: TaskSettings,
  ): Promise<boolean> {
    if (!subagentsOf(settings).enabled) return false;
    const rules = [
      ...(this.profile(settings)?.permissionRules ?? []),
      ...(settings.permissionRules ?? []),
    ];
    const mayAct = settings.approvals === 'auto' && rules.every(({ action }) => action !== 'ask');
    return this.managedOptions.adjustSubagents(this.#engineOf(binding, client), mayAct);
  }

  #engineOf(binding: RemoteBinding, client: RemoteClients) {
    const { chatId, connectionId, environmentId } = binding;
    return {
      scope: JSON.stringify([connectionId, environmentId]),
      client,
      busy: () => this.runtimeBusy(chatId, binding),
    };
  }
}

/** What can't be said with a prompt needs a definition in the engine. */
function needsDefinition(agent: AgentProfile): boolean {
  const { temperature, topP, maxSteps, disabledTools = [], permissionRules = [] } = agent;
  const numbers = [temperature, topP, maxSteps];
  return (
    numbers.some(number => number !== undefined) ||
    disabledTools.length > 0 ||
    permissionRules.length > 0
  );
}

function renamed(
  parts: readonly AgentMentionPart[],
  names: ReadonlyMap<string, string>,
): readonly AgentMentionPart[] {
  return parts.map(part => ({ ...part, name: names.get(part.name) ?? part.name }));
}

async function agentNamesOf({ v2 }: RemoteClients, directory: string): Promise<readonly string[]> {
  const { data, error } = await v2.app.agents({ directory });
  if (error) throw new VerdalError('remote-agent-catalog-unavailable');
  return agentsSchema.parse(data).map(({ name }) => name);
}
