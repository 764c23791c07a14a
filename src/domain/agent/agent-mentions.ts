/** The agents that a message may name after an at sign, to have a part of the task done by them. */

import { permissionMatches } from '../permissions/permission-globs.ts';
import { permissionDecision } from '../permissions/permission-rules.ts';
import type { AgentProfile } from '../settings/settings-document.ts';
import { subagentsOf } from '../tasks/task-defaults.ts';
import type { TaskSettings } from '../tasks/task-settings.ts';
import { customAgentKey, isPlanMode, profileTaskSettings } from './agents.ts';

const AGENT_MENTIONS_MAX = 16;

const BUILT_IN_SUBAGENTS = ['general', 'explore'] as const;

/** A name in quotes, or all up to the next blank. */
const MENTION = /(?<!\S)@(?:"([^"\r\n]+)"|([^\s@]+))/g;

export interface SubagentMention {
  /** As it is typed after the at sign. */
  readonly name: string;
  /** The engine's name of the agent. */
  readonly key: string;
  readonly description: string;
}

/** Tells the engine where the message names the agent. */
export interface AgentMentionPart {
  readonly type: 'agent';
  readonly name: string;
  readonly source: { readonly value: string; readonly start: number; readonly end: number };
}

export function agentMentionNames(agents: readonly AgentProfile[]): readonly SubagentMention[] {
  const mentions: SubagentMention[] = BUILT_IN_SUBAGENTS.map(name => ({
    name,
    key: name,
    description: '',
  }));
  const taken = new Set<string>(BUILT_IN_SUBAGENTS);
  for (const agent of agents) {
    if (agent.use === 'primary') continue;
    const name = freeName(distinctName(agent, agents, taken), taken);
    taken.add(name.toLowerCase());
    mentions.push({ name, key: customAgentKey(agent.id), description: agent.description });
  }
  return mentions;
}

export function agentMentionParts(
  text: string,
  agents: readonly AgentProfile[],
): readonly AgentMentionPart[] {
  const keys = new Map(agentMentionNames(agents).map(({ name, key }) => [name.toLowerCase(), key]));
  const parts: AgentMentionPart[] = [];
  for (const match of text.matchAll(MENTION)) {
    if (parts.length === AGENT_MENTIONS_MAX) break;
    const [value, quoted, plain = ''] = match;
    const name = keys.get((quoted ?? plain).toLowerCase());
    if (name === undefined) continue;
    const source = { value, start: match.index, end: match.index + value.length };
    parts.push({ type: 'agent', name, source });
  }
  return parts;
}

/** Whether the task, run by that agent of the user's if it is one, may delegate to those it names. */
export function agentMentionsAllowed(
  parts: readonly AgentMentionPart[],
  settings: TaskSettings,
  profile?: AgentProfile,
): boolean {
  if (parts.length === 0) return true;
  if (!subagentsOf(settings).enabled || isPlanMode(settings)) return false;
  if (profile?.canEdit === false) return false;
  if (profile?.disabledTools?.some(tool => permissionMatches('task', tool))) return false;
  const { permissionRules = [] } = profileTaskSettings(settings, profile);
  const keys = parts.map(({ name }) => name);
  return permissionDecision(permissionRules, 'task', keys) !== 'deny';
}

/** Agents that share a name are told apart by their ids. */
function distinctName(
  agent: AgentProfile,
  agents: readonly AgentProfile[],
  taken: ReadonlySet<string>,
): string {
  const name = typedName(agent);
  const isShared = agents.some(
    other => other.id !== agent.id && typedName(other).toLowerCase() === name.toLowerCase(),
  );
  return isShared || taken.has(name.toLowerCase()) ? `${name}-${agent.id}` : name;
}

function typedName({ id, name }: AgentProfile): string {
  return name.replace(/[@"\r\n]/g, '_').trim() || id;
}

function freeName(name: string, taken: ReadonlySet<string>): string {
  let free = name;
  for (let count = 2; taken.has(free.toLowerCase()); count += 1) free = `${name}-${count}`;
  return free;
}
