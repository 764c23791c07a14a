/** Who works on a task: the agents of this application and those that the user made. */
import type { AgentProfile } from '../settings/settings-document.ts';
import type { TaskSettings } from '../tasks/task-settings.ts';

export const DEFAULT_AGENT = 'verdal';
/** Reads and explores, changes nothing, and answers with a plan. */
export const PLAN_AGENT = 'verdal-plan';

export const NO_AGENTS: readonly AgentProfile[] = [];

export interface SubagentTitle {
  readonly title: string;
  /** Empty when the title doesn't name it. */
  readonly agent: string;
}

export function agentOf(settings: TaskSettings): string {
  return settings.agent ?? DEFAULT_AGENT;
}

export function isPlanMode(settings: TaskSettings): boolean {
  return settings.agent === PLAN_AGENT;
}

/** The name by which the engine knows an agent of the user. */
export function customAgentKey(id: string): string {
  return `custom-${id}`;
}

/** The agents that can be chosen for a chat. */
export function primaryAgents(agents: readonly AgentProfile[]): readonly AgentProfile[] {
  return agents.filter(agent => agent.use !== 'subagent');
}

/** The last rule that matches decides, so those of the task come after those of its agent. */
export function profileTaskSettings(
  settings: TaskSettings,
  profile: AgentProfile | undefined,
): TaskSettings {
  if (!profile?.permissionRules?.length && !profile?.disabledTools?.length) return settings;
  const permissionRules = [...(profile.permissionRules ?? []), ...(settings.permissionRules ?? [])];
  return { ...settings, permissionRules };
}

/** Engines put the agent's name behind the title of a subagent's session. */
export function subagentTitle(sessionTitle: string): SubagentTitle {
  const title = sessionTitle.trim();
  const named = /\s\(@([^)]+) subagent\)$/.exec(title);
  if (!named) return { title, agent: '' };
  return { title: title.slice(0, named.index).trim(), agent: named[1] ?? '' };
}
