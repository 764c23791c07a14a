/** Which agent a task runs with, and whether it may change anything. */
import { agentOf, customAgentKey, PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { AgentContext } from '../agent-context.ts';

/** The agent of the user's that the task runs with, if it is one of those. */
export function customAgent(
  { options }: AgentContext,
  settings: TaskSettings,
): AgentProfile | undefined {
  const agent = agentOf(settings);
  return options.agents().find(({ id }) => customAgentKey(id) === agent);
}

export function readOnlyAgent(context: AgentContext, settings: TaskSettings): boolean {
  return agentOf(settings) === PLAN_AGENT || customAgent(context, settings)?.canEdit === false;
}
