/** What an agent on a server has to know of its task, its project and the user. */
import { z } from 'zod';
import { isPlanMode } from '../../../../domain/agent/agents.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import {
  globalInstructionsSection,
  readGlobalInstructions,
} from '../../agent/prompt/sections/memory-sections.ts';
import {
  REMOTE_PROJECT_NOTE,
  REMOTE_WORKSPACE_NOTE,
  remoteMemorySection,
} from '../../agent/prompt/sections/remote-sections.ts';
import {
  subagentsSection,
  taskSettingsSection,
} from '../../agent/prompt/sections/task-settings-section.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { RemoteBinding } from '../journal-records.ts';

const REMOTE_AGENT_PROMPT_MAX = 32_000;
const SYSTEM_INSTRUCTIONS_MAX_BYTES = 192 * 1024;
const PROJECT_INSTRUCTIONS_MAX = 65_536;

const instructionsSchema = z.strictObject({
  text: z.string().max(PROJECT_INSTRUCTIONS_MAX).nullable(),
});
const memorySchema = z.strictObject({
  path: z.string().min(1).max(4096),
  index: z.string().max(8192),
});

/** Gives a server the skills of a task, and the text that tells the agent of them. */
export type PrepareSkills = (
  connectionId: string,
  directory: string,
  names?: readonly string[],
  versions?: Readonly<Record<string, string>>,
) => Promise<{ readonly system: string }>;

export interface SystemTextSources {
  readonly connections: Pick<RemoteConnections, 'get' | 'capabilities' | 'directControl'>;
  readonly globalInstructions: (() => Promise<string>) | undefined;
  readonly prepareSkills: PrepareSkills | undefined;
  readonly hasProject: boolean;
  readonly log: (line: string) => void;
}

export async function remoteSystemText(
  sources: SystemTextSources,
  binding: RemoteBinding,
  settings: TaskSettings,
  leading: AgentProfile | undefined,
): Promise<string> {
  const { log, globalInstructions, hasProject } = sources;
  const [instructions, ofServer, skills] = await Promise.all([
    readGlobalInstructions(globalInstructions, log),
    serverTexts(sources.connections, binding),
    skillsText(sources, binding, settings.tools),
  ]);
  const tools = { ...settings.tools, computerUse: false, documents: false };
  const mayAct = !isPlanMode(settings) && leading?.canEdit !== false;
  const sections = [
    ofServer.project && `Project instructions (AGENTS.md):\n${ofServer.project}`,
    REMOTE_WORKSPACE_NOTE,
    leading && agentSection(leading),
    globalInstructionsSection(instructions),
    taskSettingsSection({ ...settings, tools }),
    mayAct && subagentsSection(settings, false),
    hasProject && REMOTE_PROJECT_NOTE,
    skills,
    ofServer.memory,
  ];
  const text = sections
    .filter(section => typeof section === 'string' && section !== '')
    .join('\n\n');
  if (Buffer.byteLength(text) > SYSTEM_INSTRUCTIONS_MAX_BYTES) {
    throw new VerdalError('remote-system-instructions-too-large');
  }
  return text;
}

function agentSection({ name, prompt }: AgentProfile): string | null {
  const instructions = cutText(prompt.trim(), REMOTE_AGENT_PROMPT_MAX);
  if (instructions === '') return null;
  return `You act as the user's agent «${name}». Its instructions:\n${instructions}`;
}

/** What only servers know that are connected directly and linked to our router. */
async function serverTexts(
  connections: SystemTextSources['connections'],
  { connectionId, directory, environmentId }: RemoteBinding,
): Promise<{ readonly project?: string | null; readonly memory?: string }> {
  const { kind, router } = connections.get(connectionId);
  if (environmentId !== null || kind !== 'opencode' || router?.status !== 'linked') return {};
  const { version, memory } = await connections.capabilities(connectionId, directory);
  if (version === '0') return {};
  const [project, index] = await Promise.all([
    connections.directControl(connectionId, directory, 'instructions.read', { directory }),
    memory ? connections.directControl(connectionId, directory, 'memory.index') : null,
  ]);
  const noted = index === null ? null : memorySchema.parse(index);
  return {
    project: instructionsSchema.parse(project).text,
    ...(noted && { memory: remoteMemorySection(noted.path, noted.index) }),
  };
}

async function skillsText(
  { prepareSkills }: SystemTextSources,
  { connectionId, directory, environmentId }: RemoteBinding,
  { skills, skillVersions }: TaskSettings['tools'],
): Promise<string> {
  if (environmentId === null && prepareSkills) {
    return (await prepareSkills(connectionId, directory, skills, skillVersions)).system;
  }
  if (skills?.length || Object.keys(skillVersions ?? {}).length > 0) {
    throw new VerdalError('remote-skills-unavailable');
  }
  return '';
}
