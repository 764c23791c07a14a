/** The one gate through which the settings of a task enter the main process. */
import { CONNECTORS_MAX } from '../../../domain/settings/settings-document.ts';
import {
  APPROVAL_MODES,
  ISOLATION_LEVELS,
  NETWORK_MODES,
  SUBAGENTS_MAX_PARALLEL,
  SUBAGENTS_MIN_PARALLEL,
  type SubagentPolicy,
  TASK_FOLDERS_MAX,
  TASK_NETWORK_ALLOWLIST_MAX,
  type TaskFolder,
  type TaskSettings,
  type TaskTools,
} from '../../../domain/tasks/task-settings.ts';
import {
  languageToolsSchema,
  permissionRulesSchema,
} from '../../../shared/agent-options-schema.ts';
import { executionTargetSchema } from '../../../shared/remote-input-schema.ts';
import { remoteSkillNamesSchema, remoteSkillVersionsSchema } from '../../../shared/skill-schema.ts';
import {
  domainEntry,
  fail,
  hostPath,
  id,
  integer,
  isRecord,
  MODEL_ID_MAX,
  namedProjectId,
  oneOf,
  projectSourcePath,
  reasoningEffort,
  str,
} from './ipc-validate.ts';

/**
 * Builds the settings anew from the fields that it knows. Lists are cut to their limits, or refused
 * where these are strict.
 */
export function taskSettings(value: unknown, strictLimits = false): TaskSettings {
  if (strictLimits) enforceTaskSettingsLimits(value);
  if (!isRecord(value)) return fail('settings');
  const isolation = oneOf(value.isolation, ISOLATION_LEVELS, 'isolation');
  const approvals = oneOf(value.approvals, APPROVAL_MODES, 'approvals');
  if (!isRecord(value.network)) return fail('network');
  const mode = oneOf(value.network.mode, NETWORK_MODES, 'network.mode');
  const allowlist = firstOf(value.network.allowlist, TASK_NETWORK_ALLOWLIST_MAX).map(domainEntry);
  return {
    folders: firstOf(value.folders, TASK_FOLDERS_MAX).map(taskFolder),
    ...(value.projectId !== undefined && {
      projectId: value.projectId === null ? null : namedProjectId(value.projectId),
    }),
    ...(value.projectPath !== undefined && { projectPath: projectSourcePath(value.projectPath) }),
    ...(value.executionTarget !== undefined && {
      executionTarget: executionTargetSchema.parse(value.executionTarget),
    }),
    isolation,
    network: { mode, allowlist },
    tools: taskTools(isRecord(value.tools) ? value.tools : {}),
    approvals,
    ...(value.languageTools !== undefined && {
      languageTools: languageToolsSchema.parse(value.languageTools),
    }),
    ...(value.permissionRules !== undefined && {
      permissionRules: permissionRulesSchema.parse(value.permissionRules),
    }),
    modelId: str(value.modelId, 'modelId', MODEL_ID_MAX),
    reasoningEffort: isGiven(value.reasoningEffort)
      ? reasoningEffort(value.reasoningEffort, 'reasoningEffort')
      : null,
    ...(isGiven(value.agent) && { agent: id(value.agent, 'agent') }),
    ...(isGiven(value.subagents) && { subagents: subagentPolicy(value.subagents) }),
  };
}

function subagentPolicy(value: unknown): SubagentPolicy {
  if (!isRecord(value)) return fail('subagents');
  const { enabled, maxParallel } = value;
  if (typeof enabled !== 'boolean') return fail('subagents.enabled');
  const [min, max] = [SUBAGENTS_MIN_PARALLEL, SUBAGENTS_MAX_PARALLEL];
  return { enabled, maxParallel: integer(maxParallel, min, max, 'subagents.maxParallel') };
}

/** Refuses the lists that `taskSettings` would cut. */
export function enforceTaskSettingsLimits(value: unknown): void {
  if (!isRecord(value)) return;
  const { folders, network, tools } = value;
  expectListWithinLimit(folders, TASK_FOLDERS_MAX, 'folders');
  if (isRecord(network)) {
    expectListWithinLimit(network.allowlist, TASK_NETWORK_ALLOWLIST_MAX, 'network.allowlist');
  }
  if (isRecord(tools)) expectListWithinLimit(tools.connectors, CONNECTORS_MAX, 'tools.connectors');
}

export function expectListWithinLimit(value: unknown, limit: number, field: string): void {
  if (Array.isArray(value) && value.length > limit) fail(`${field}: maximum ${limit} entries`);
}

function taskTools(tools: Readonly<Record<string, unknown>>): TaskTools {
  return {
    browser: Boolean(tools.browser),
    computerUse: Boolean(tools.computerUse),
    documents: Boolean(tools.documents),
    ...(tools.servers !== undefined && { servers: Boolean(tools.servers) }),
    ...(tools.terminal !== undefined && { terminal: Boolean(tools.terminal) }),
    connectors: firstOf(tools.connectors, CONNECTORS_MAX).map(entry => id(entry, 'connector')),
    ...(tools.skills !== undefined && { skills: remoteSkillNamesSchema.parse(tools.skills) }),
    ...(tools.skillVersions !== undefined && {
      skillVersions: remoteSkillVersionsSchema.parse(tools.skillVersions),
    }),
  };
}

function taskFolder(value: unknown): TaskFolder {
  if (!isRecord(value)) return fail('folder');
  return { path: hostPath(value.path, 'folder.path'), mode: value.mode === 'rw' ? 'rw' : 'ro' };
}

function firstOf(value: unknown, limit: number): readonly unknown[] {
  return Array.isArray(value) ? value.slice(0, limit) : [];
}

function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null;
}
