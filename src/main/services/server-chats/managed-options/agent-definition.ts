/** An agent of the user's as the engine of a server knows it: hidden, and named by its content. */
import { hash } from 'node:crypto';
import {
  BASH_DENY_PATTERNS,
  READ_ONLY_TOOLS,
} from '../../../../domain/permissions/permission-policy.ts';
import type { PermissionAction } from '../../../../domain/permissions/permission-rules.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  REMOTE_TASK_PATTERNS,
  type RemoteAgentConfig,
  runtimeCanonicalJson,
} from '../../../../domain/servers/runtime-options.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import type { PermissionRule } from '../../../../domain/tasks/task-settings.ts';
import { permissionOf } from '../../opencode/config/agents.ts';
import { breakSubstitution } from '../../opencode/config/substitution.ts';
import { DEFAULT_SYSTEM_PROMPT } from '../../opencode/prompts/default-system-prompt.ts';

const NAME_DIGITS = 32;

export interface RemoteAgentDefinition {
  readonly name: string;
  readonly config: RemoteAgentConfig;
}

/** The model's id is the engine's, with the provider. The same agent always gets the same name. */
export function remoteAgentDefinition(profile: AgentProfile): RemoteAgentDefinition {
  const { name, prompt, canEdit, modelId, reasoningEffort, temperature, topP, maxSteps } = profile;
  const disabled = [
    ...(canEdit ? [] : Object.keys(READ_ONLY_TOOLS)),
    ...(profile.disabledTools ?? []),
  ];
  const config: RemoteAgentConfig = {
    mode: profile.use === 'both' ? 'all' : profile.use,
    hidden: true,
    description: breakSubstitution(profile.description || name),
    prompt: breakSubstitution(`${DEFAULT_SYSTEM_PROMPT}\n\n${name}\n${prompt}`),
    ...(modelId !== null && { model: modelId }),
    ...(reasoningEffort && { variant: reasoningEffort }),
    ...(temperature !== undefined && { temperature }),
    ...(topP !== undefined && { top_p: topP }),
    ...(maxSteps !== undefined && { steps: maxSteps }),
    permission: {
      ...nativePermission(profile),
      ...Object.fromEntries(disabled.map(tool => [permissionOf(tool), 'deny' as const])),
    },
    ...(disabled.length > 0 && {
      tools: Object.fromEntries(disabled.map(tool => [tool, false as const])),
    }),
  };
  return { name: runtimeProfileName(config), config };
}

export function assertRemoteTaskPatterns(rules: readonly PermissionRule[]): void {
  const isKnown = ({ tool, pattern }: PermissionRule) =>
    tool !== 'task' || REMOTE_TASK_PATTERNS.some(known => known === pattern);
  if (!rules.every(isKnown)) throw new VerdalError('remote-task-pattern-unavailable');
}

function runtimeProfileName(config: RemoteAgentConfig): string {
  const digest = hash('sha256', runtimeCanonicalJson(config));
  return `tarn-profile-${digest.slice(0, NAME_DIGITS)}`;
}

function nativePermission({ permissionRules: rules = [], use, canEdit }: AgentProfile) {
  assertRemoteTaskPatterns(rules);
  if (rules.some(({ pattern }) => pattern === '__proto__')) {
    throw new VerdalError('remote-native-pattern-unavailable');
  }
  const webRules = rules.filter(({ tool }) => tool === 'webfetch');
  if (use !== 'primary' && webRules.some(({ pattern }) => pattern !== '*')) {
    throw new VerdalError('remote-subagent-patterned-webfetch-unavailable');
  }
  const webRule = webRules.at(-1);
  const byTool = new Map<string, Map<string, PermissionAction>>();
  const put = (tool: string, pattern: string, action: PermissionAction) => {
    const patterns = byTool.get(tool) ?? new Map();
    // The last one that matches decides, so it moves behind those that came before.
    patterns.delete(pattern);
    byTool.set(tool, patterns.set(pattern, action));
  };
  for (const { tool, pattern, action } of rules) {
    if (tool !== 'webfetch') put(tool, pattern, action);
  }
  if (!canEdit) byTool.set('bash', new Map([['*', 'ask']]));
  for (const pattern of BASH_DENY_PATTERNS) put('bash', pattern, 'deny');
  return {
    question: 'allow' as const,
    ...(webRule && { webfetch: webRule.pattern === '*' ? webRule.action : ('ask' as const) }),
    ...Object.fromEntries(
      [...byTool].map(([tool, patterns]) => [tool, Object.fromEntries(patterns)]),
    ),
    ...(!canEdit && { edit: 'deny' as const }),
  };
}
