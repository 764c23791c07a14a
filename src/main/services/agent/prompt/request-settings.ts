/** With which model and which agent the engine answers. */
import {
  agentOf,
  customAgentKey,
  DEFAULT_AGENT,
  PLAN_AGENT,
} from '../../../../domain/agent/agents.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { usableModelById } from '../../../../domain/models/model-choice.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import { reasoningEffortFor } from '../../../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { PROVIDER_ID } from '../../opencode/config/router-provider.ts';
import type { AgentContext } from '../agent-context.ts';
import { customAgent } from '../chats/chat-agent.ts';

export interface RequestSettings {
  readonly model: { readonly providerID: string; readonly modelID: string };
  /** The engine's name of the agent. */
  readonly agent: string;
  /** The reasoning effort. */
  readonly variant?: string;
}

/** What a custom agent says of its model and its effort goes before what the chat says. */
export function requestSettings(
  context: AgentContext,
  { settings }: Pick<ChatRecord, 'settings'>,
): RequestSettings {
  const { options } = context;
  const models = options.models();
  const profile = customAgent(context, settings);
  const model =
    (profile?.modelId ? usableModelById(models, profile.modelId) : null) ??
    models.find(({ id }) => id === settings.modelId);
  const effort = profile?.reasoningEffort ?? settings.reasoningEffort;
  const variant = model && reasoningEffortFor(model, effort);
  return {
    model: { providerID: PROVIDER_ID, modelID: model?.id ?? settings.modelId },
    agent: agentFor(settings, options.agents()),
    ...(variant && { variant }),
  };
}

/** An agent that is gone, or only helps others by now, gives way to the usual one. */
function agentFor(settings: TaskSettings, agents: readonly AgentProfile[]): string {
  const agent = agentOf(settings);
  const isCustom = agents.some(({ id, use }) => use !== 'subagent' && customAgentKey(id) === agent);
  return agent === PLAN_AGENT || isCustom ? agent : DEFAULT_AGENT;
}
