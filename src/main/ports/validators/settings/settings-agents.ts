/** The checks of the user's agents, and of where they decide, in the settings document. */
import {
  AGENT_DESCRIPTION_MAX,
  AGENT_NAME_MAX,
  AGENT_PROMPT_MAX,
  type AgentProfile,
  APP_LIST_LIMITS,
  APP_MAP_LIMITS,
} from '../../../../domain/settings/settings-document.ts';
import {
  disabledToolsSchema,
  permissionRulesSchema,
  profileNumbersSchema,
} from '../../../../shared/agent-options-schema.ts';
import { remoteDirectorySchema, remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import {
  entriesOf,
  fail,
  filledText,
  folderId,
  isRecord,
  MODEL_ID_MAX,
  oneOf,
  reasoningEffort,
  str,
} from '../ipc-validate.ts';
import { absolutePath } from './settings-folders.ts';
import { orStored } from './stored-values.ts';

const REMOTE_SCOPE = 'remote:';
const PROJECT_SCOPE = 'project:';

export function customAgents(
  value: unknown,
  stored?: readonly AgentProfile[],
): readonly AgentProfile[] {
  const entries = entriesOf(value, APP_LIST_LIMITS.agents, 'agents');
  return entries.map(orStored(customAgent, stored));
}

function customAgent(value: unknown): AgentProfile {
  if (!isRecord(value)) return fail('agent');
  const use = oneOf(value.use, ['primary', 'subagent', 'both'], 'agent.use');
  return {
    id: folderId(value.id, 'agent.id'),
    name: filledText(value.name, 'agent.name', AGENT_NAME_MAX),
    description: str(value.description ?? '', 'agent.description', AGENT_DESCRIPTION_MAX),
    prompt: str(value.prompt ?? '', 'agent.prompt', AGENT_PROMPT_MAX),
    modelId: str(value.modelId ?? '', 'agent.modelId', MODEL_ID_MAX) || null,
    ...(value.reasoningEffort !== undefined && {
      reasoningEffort:
        value.reasoningEffort === null
          ? null
          : reasoningEffort(value.reasoningEffort, 'agent.reasoningEffort'),
    }),
    use,
    canEdit: value.canEdit === true,
    ...profileNumbersSchema.parse(value),
    ...(value.disabledTools !== undefined && {
      disabledTools: disabledToolsSchema.parse(value.disabledTools),
    }),
    ...(value.permissionRules !== undefined && {
      permissionRules: permissionRulesSchema.parse(value.permissionRules),
    }),
  };
}

export function decisionAgents(
  value: unknown,
  stored: Readonly<Record<string, string>> = {},
): Readonly<Record<string, string>> {
  if (!isRecord(value)) return fail('decisionAgents');
  const entries = Object.entries(value).slice(0, APP_MAP_LIMITS.decisionAgents);
  return Object.fromEntries(entries.map(orStored(decisionAgent, Object.entries(stored))));
}

function decisionAgent([scope, agent]: readonly [string, unknown]): readonly [string, string] {
  return [delegationScope(scope), folderId(agent, 'decisionAgents.agent')];
}

/** The chats for which an agent decides: all, those of a folder, or those of a place on a server. */
function delegationScope(scope: string): string {
  if (scope === '') return scope;
  if (!scope.startsWith(REMOTE_SCOPE)) return absolutePath(scope, 'decisionAgents.scope');
  return isRemotePlace(scope.slice(REMOTE_SCOPE.length)) ? scope : fail('decisionAgents.scope');
}

function isRemotePlace(text: string): boolean {
  const colon = text.indexOf(':');
  if (colon === -1 || !remoteIdSchema.safeParse(text.slice(0, colon)).success) return false;
  const place = text.slice(colon + 1);
  return place.startsWith(PROJECT_SCOPE)
    ? remoteIdSchema.safeParse(place.slice(PROJECT_SCOPE.length)).success
    : remoteDirectorySchema.safeParse(place).success;
}
