/** What an engine is told with each message, as far as the task's settings alone decide it. */
import type { RouterModel } from '../../../../domain/account/router-records.ts';
import type { AgentMentionPart } from '../../../../domain/agent/agent-mentions.ts';
import { agentOf, DEFAULT_AGENT, PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { reasoningEffortFor } from '../../../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { remotePermissionRules, remoteToolRestrictions, type SessionRule } from './task-policy.ts';

export interface BasePromptOptions {
  readonly agent: string;
  /** How hard the model thinks. */
  readonly variant?: string;
  /** An engine that gets them with a message forgets all rules of the session. */
  readonly tools: Readonly<Record<string, boolean>>;
  readonly permission: readonly SessionRule[];
}

export interface PromptOptions extends BasePromptOptions {
  readonly system: string;
  readonly model?: EngineModelName;
}

/** For the outbox of a managed server, which gives the message to the engine later. */
export interface OutboxPromptOptions extends PromptOptions {
  readonly agentParts?: readonly AgentMentionPart[];
}

export interface EngineModelName {
  readonly providerID: string;
  readonly modelID: string;
}

/** What an engine calls its own agents, for servers that don't know ours. */
const NATIVE_AGENTS = new Map([
  [DEFAULT_AGENT, 'build'],
  [PLAN_AGENT, 'plan'],
]);

export function remotePromptOptions(
  settings: TaskSettings,
  model: RouterModel | undefined,
  agents: readonly string[],
): BasePromptOptions {
  const wanted = agentOf(settings);
  const agent = [wanted, NATIVE_AGENTS.get(wanted)].find(name => name && agents.includes(name));
  if (!agent) throw new VerdalError('remote-agent-unavailable');
  const variant = model && reasoningEffortFor(model, settings.reasoningEffort);
  return {
    agent,
    ...(variant && { variant }),
    tools: Object.fromEntries(remoteToolRestrictions(settings)),
    permission: remotePermissionRules(settings),
  };
}
