/** What can be named after an at sign in a message: agents for a part of the task, and files of its folders. */
import {
  agentMentionNames,
  agentMentionParts,
  agentMentionsAllowed,
} from '../../domain/agent/agent-mentions.ts';
import { customAgentKey } from '../../domain/agent/agents.ts';
import { lastSegment } from '../../domain/files/file-names.ts';
import {
  isRemoteWorkspacePath,
  parseRemoteWorkspacePath,
} from '../../domain/servers/remote-workspace-path.ts';
import type { AgentProfile } from '../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';

const MENTION_FILE_LIMIT = 8;
export const MENTION_ROWS_MAX = 12;
export const MENTION_DEBOUNCE_MS = 150;

export interface Mention {
  /** What follows the at sign, up to the caret. */
  readonly query: string;
  readonly start: number;
  readonly end: number;
}

export interface MentionCandidate {
  readonly kind: 'agent' | 'file';
  /** Of an agent its key. */
  readonly path: string;
  readonly name: string;
  readonly description: string;
}

/** Where files are looked for. */
export interface MentionRoot {
  readonly path: string;
  readonly label: string;
}

/** The mention that ends at the caret. */
export function mentionAt(text: string, caret: number): Mention | null {
  const query = /(?<!\S)@([^\s@]*)$/.exec(text.slice(0, caret))?.[1];
  return query === undefined ? null : { query, start: caret - query.length - 1, end: caret };
}

/** The agents of that name to which the task may delegate. */
export function mentionAgents(
  query: string,
  agents: readonly AgentProfile[],
  settings: TaskSettings,
): readonly MentionCandidate[] {
  const profile = agents.find(({ id }) => customAgentKey(id) === settings.agent);
  return agentMentionNames(agents)
    .filter(({ name }) => {
      const parts = agentMentionParts(`@"${name}"`, agents);
      return (
        name.toLowerCase().includes(query.toLowerCase()) &&
        agentMentionsAllowed(parts, settings, profile)
      );
    })
    .map(({ name, key, description }) => ({ kind: 'agent', path: key, name, description }));
}

/** The nearest to what was typed first. `found` has the files of each root, in the same order. */
export function mentionFiles(
  query: string,
  roots: readonly MentionRoot[],
  found: readonly (readonly { readonly path: string; readonly rel: string }[])[],
): readonly MentionCandidate[] {
  const begins = ({ name }: MentionCandidate) =>
    Number(name.toLowerCase().startsWith(query.toLowerCase()));
  return roots
    .flatMap(({ label }, index) =>
      (found[index] ?? []).map(({ path, rel }) => ({
        kind: 'file' as const,
        path,
        name: lastSegment(rel),
        description: `${label}/${rel}`,
      })),
    )
    .sort(
      (one, other) =>
        begins(other) - begins(one) || one.description.length - other.description.length,
    )
    .slice(0, MENTION_FILE_LIMIT);
}

/** As it stands in the message. An agent is named in quotes only where its name needs them. */
export function mentionInsertion({ kind, path, name }: MentionCandidate): string {
  if (kind === 'agent') return `@${/\s/.test(name) ? JSON.stringify(name) : name} `;
  const place = isRemoteWorkspacePath(path) ? `./${parseRemoteWorkspacePath(path).relative}` : path;
  return `@${JSON.stringify(place)} `;
}
