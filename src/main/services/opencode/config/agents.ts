/** The agents of the engine: ours, its own helpers, and those that the user made. */
import { customAgentKey, DEFAULT_AGENT, PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import {
  type EnginePermissions,
  liveToolPermissions,
  permissionFor,
  planPermission,
  READ_ONLY_TOOLS,
} from '../../../../domain/permissions/permission-policy.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import { PLAN_PROMPT } from '../prompts/plan-prompt.ts';
import { SUBAGENT_PROMPT } from '../prompts/subagent-prompt.ts';
import type { EngineAgent, EngineConfigInput, EngineModelTable } from './engine-config.ts';
import { engineModel } from './router-provider.ts';
import { breakSubstitution } from './substitution.ts';

type Agents = Readonly<Record<string, EngineAgent>>;

/** The input's settings are those by which the engine itself may decide. */
export function agentsConfig(input: EngineConfigInput, models: EngineModelTable): Agents {
  const { systemPrompt, liveSettings = false } = input;
  return {
    [DEFAULT_AGENT]: {
      mode: 'primary',
      description: 'Tarn Verdal: documents, tables, research and files in a sandbox',
      prompt: systemPrompt,
      permission: agentPermission(input, false),
    },
    [PLAN_AGENT]: {
      mode: 'primary',
      description:
        'Tarn Verdal, planning: reads and explores, changes nothing, answers with a plan',
      prompt: `${systemPrompt}\n\n${PLAN_PROMPT}`,
      permission: agentPermission(input, true),
      tools: READ_ONLY_TOOLS,
    },
    general: {
      prompt: `${systemPrompt}\n\n${SUBAGENT_PROMPT}`,
      ...(liveSettings && { permission: liveToolPermissions(false) }),
    },
    ...(liveSettings && { explore: { permission: liveToolPermissions(true) } }),
    ...customAgentsConfig(input, models),
  };
}

function customAgentsConfig(input: EngineConfigInput, models: EngineModelTable): Agents {
  const { agents = [] } = input;
  return Object.fromEntries(
    agents.map(agent => [customAgentKey(agent.id), customAgent(agent, input, models)]),
  );
}

function customAgent(
  agent: AgentProfile,
  input: EngineConfigInput,
  models: EngineModelTable,
): EngineAgent {
  const { modelId, temperature, topP, maxSteps, reasoningEffort, disabledTools = [] } = agent;
  const readOnly = !agent.canEdit;
  return {
    mode: agent.use === 'both' ? 'all' : agent.use,
    description: breakSubstitution(agent.description.trim() || agent.name),
    prompt: breakSubstitution(customPrompt(agent, input.systemPrompt)),
    ...(modelId !== null && Object.hasOwn(models, modelId) && { model: engineModel(modelId) }),
    permission: {
      ...agentPermission(input, readOnly),
      ...Object.fromEntries(disabledTools.map(tool => [permissionOf(tool), 'deny'])),
    },
    ...((readOnly || disabledTools.length > 0) && {
      tools: {
        ...(readOnly && READ_ONLY_TOOLS),
        ...Object.fromEntries(disabledTools.map(tool => [tool, false])),
      },
    }),
    ...(temperature !== undefined && { temperature }),
    ...(topP !== undefined && { top_p: topP }),
    ...(maxSteps !== undefined && { steps: maxSteps }),
    ...(reasoningEffort && { variant: reasoningEffort }),
  };
}

function customPrompt({ name, prompt, canEdit }: AgentProfile, systemPrompt: string): string {
  const limit = canEdit ? '' : ' Ты ничего не меняешь: только читаешь, ищешь и отвечаешь.';
  return `${systemPrompt}\n\nТвоя роль — «${name}».${limit}\n${prompt}`.trim();
}

function agentPermission(
  { settings, grantedRoots, liveSettings }: EngineConfigInput,
  readOnly: boolean,
): EnginePermissions {
  const permission = readOnly ? planPermission : permissionFor;
  return {
    ...permission(settings, grantedRoots),
    ...(liveSettings && liveToolPermissions(readOnly)),
  };
}

/** The engine has one permission for all tools that change files. */
export function permissionOf(tool: string): string {
  return tool === 'write' || tool === 'patch' ? 'edit' : tool;
}
