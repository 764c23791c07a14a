/** A job of a server and a scheduled task of this computer, each as the other: one editor is for both. */
import { DEFAULT_AGENT, isPlanMode, PLAN_AGENT } from '../../domain/agent/agents.ts';
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { ConnectionKind } from '../../domain/servers/remote-connections.ts';
import type { RemoteJobChange, RemoteJobView } from '../../domain/servers/server-jobs.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from '../../domain/servers/server-tasks.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type ExecutionTarget,
  NO_REMOTE_TOOLS,
  type TaskSettings,
} from '../../domain/tasks/task-settings.ts';

type ServerTarget = Extract<ExecutionTarget, { kind: 'remote' }>;

/** Null for a job of which too little was told, as in the list of all. */
export function jobAsScheduledTask(
  connection: { readonly id: string; readonly kind: ConnectionKind },
  job: RemoteJobView,
): ScheduledTask | null {
  const { id, name, prompt, schedule, enabled, nextRunAt, modelId, agent, projectId } = job;
  const isDirect = connection.kind === 'opencode';
  const directory = job.directory ?? (isDirect ? undefined : MANAGED_WORKSPACE_DIRECTORY);
  if (!prompt || !schedule || modelId === undefined || directory === undefined) return null;
  const settings: TaskSettings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId,
    approvals: job.approvalMode,
    reasoningEffort: job.reasoningEffort ?? null,
    ...(agent && { agent }),
    tools: job.tools ?? NO_REMOTE_TOOLS,
    executionTarget: { kind: 'remote', connectionId: connection.id, directory, projectId },
  };
  const never = { createdAt: 0, updatedAt: 0, lastRuns: [] };
  return { id, name, prompt, schedule, enabled, nextRunAt, settings, ...never };
}

/** Managed servers decide on everything but the model and the approvals themselves. */
export function jobSettings(
  kind: ConnectionKind,
  settings: TaskSettings,
  { directory }: ServerTarget,
): Pick<RemoteJobChange, 'modelId' | 'approvalMode' | 'directory' | 'agent' | 'tools'> {
  const { modelId, approvals: approvalMode, tools } = settings;
  if (kind !== 'opencode') return { modelId, approvalMode };
  const { browser, connectors, skills, skillVersions } = tools;
  return {
    modelId,
    approvalMode,
    directory,
    agent: isPlanMode(settings) ? PLAN_AGENT : DEFAULT_AGENT,
    tools: {
      browser,
      computerUse: false,
      documents: false,
      connectors: [...connectors],
      ...(skills && { skills: [...skills] }),
      ...(skillVersions && { skillVersions }),
    },
  };
}
