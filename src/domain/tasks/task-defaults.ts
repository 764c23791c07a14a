/** What a task gets that says nothing itself, and how earlier defaults become today's. */
import type { RouterModel } from '../account/router-records.ts';
import {
  DEFAULT_REASONING_EFFORT,
  DEFAULT_SUBAGENTS,
  DEFAULT_TASK_SETTINGS,
  ISOLATION_LEVELS,
  type Isolation,
  type NetworkMode,
  REMOTE_TARN_MODEL_PREFIX,
  type ReasoningEffort,
  type SubagentPolicy,
  type TaskSettings,
} from './task-settings.ts';

export function subagentsOf(settings: TaskSettings): SubagentPolicy {
  return settings.subagents ?? DEFAULT_SUBAGENTS;
}

export function withIsolation(settings: TaskSettings, isolation: Isolation): TaskSettings {
  return { ...settings, isolation };
}

/** Only Windows has the virtual machine. */
export function isolationAvailableOn(isolation: Isolation, os: string): boolean {
  return isolation !== 'vm' || os === 'win32';
}

export function isolationLevelsFor(os: string): readonly Isolation[] {
  return ISOLATION_LEVELS.filter(level => isolationAvailableOn(level, os));
}

export function defaultIsolationFor(_os: string): Isolation {
  return DEFAULT_TASK_SETTINGS.isolation;
}

/** The model router stays within reach of a task without a network, and the user is told so. */
export function networkModeForUi(mode: NetworkMode): Exclude<NetworkMode, 'off'> {
  return mode === 'off' ? 'router-only' : mode;
}

/** Tasks on servers name the models of our router with a prefix. */
export function routerModelId(modelId: string): string {
  return modelId.startsWith(REMOTE_TARN_MODEL_PREFIX)
    ? modelId.slice(REMOTE_TARN_MODEL_PREFIX.length)
    : modelId;
}

export function withRouterModelPrefix(modelId: string): string {
  return modelId === '' ? '' : REMOTE_TARN_MODEL_PREFIX + routerModelId(modelId);
}

/**
 * What to do with a folder of a task. One that the user is just choosing can be refused; a stored
 * one that is granted no more is left out.
 */
export function taskFolderGrant(
  realPath: string | null | undefined,
  isGranted: (path: string) => boolean,
  interactive: boolean,
): 'missing' | 'keep' | 'refuse' | 'ignore' {
  if (!realPath) return 'missing';
  if (isGranted(realPath)) return 'keep';
  return interactive ? 'refuse' : 'ignore';
}

export function modelSupportsReasoning(model: Pick<RouterModel, 'reasoningEfforts'>): boolean {
  return model.reasoningEfforts.some(isEffort);
}

/** The effort to ask of a model that may not offer the selected one; null asks for none at all. */
export function reasoningEffortFor(
  model: Pick<RouterModel, 'reasoningEfforts'>,
  selected: ReasoningEffort | null,
): string | null {
  const offered = model.reasoningEfforts;
  if (!modelSupportsReasoning(model)) return null;
  if (selected === 'none') return 'none';
  const wanted = [selected ?? DEFAULT_REASONING_EFFORT, DEFAULT_REASONING_EFFORT];
  return wanted.find(effort => offered.includes(effort)) ?? offered.find(isEffort) ?? null;
}

function isEffort(effort: string): boolean {
  return effort !== 'none';
}

/** Brings the saved default task of an earlier version to the defaults of today. */
export function adoptTaskDefaults(task: TaskSettings, os?: string): TaskSettings {
  if (task.executionTarget?.kind === 'remote') return task;
  // The earliest versions saved less than the types of today ask for.
  const saved = { ...DEFAULT_TASK_SETTINGS, ...task };
  const isolation =
    os === undefined || isolationAvailableOn(saved.isolation, os)
      ? saved.isolation
      : defaultIsolationFor(os);
  return {
    ...saved,
    isolation,
    modelId: DEFAULT_TASK_SETTINGS.modelId,
    reasoningEffort: DEFAULT_REASONING_EFFORT,
    approvals: isolation === 'none' ? saved.approvals : 'auto',
    network: { ...DEFAULT_TASK_SETTINGS.network, ...task.network },
    tools: { ...DEFAULT_TASK_SETTINGS.tools, ...task.tools, computerUse: true },
  };
}
