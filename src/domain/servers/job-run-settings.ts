import {
  DEFAULT_TASK_SETTINGS,
  NO_REMOTE_TOOLS,
  type TaskSettings,
} from '../tasks/task-settings.ts';
import type { ConnectionKind } from './remote-connections.ts';
import type { RemoteJobRun, RemoteJobView } from './server-jobs.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from './server-tasks.ts';

/** With which the run of a job shows as a chat; null while it can't be shown. */
export function remoteJobRunSettings(
  connectionId: string,
  kind: ConnectionKind,
  job: RemoteJobView,
  run: RemoteJobRun,
): TaskSettings | null {
  const isManaged = kind !== 'opencode';
  const { environmentId } = run;
  const directory =
    run.directory || job.directory || (isManaged ? MANAGED_WORKSPACE_DIRECTORY : undefined);
  const isShown = run.sessionId !== null && run.jobId === job.id;
  if (!isShown || job.modelId === undefined || directory === undefined) return null;
  if (isManaged !== (environmentId !== null)) return null;
  return {
    ...DEFAULT_TASK_SETTINGS,
    modelId: job.modelId,
    reasoningEffort: job.reasoningEffort ?? null,
    ...(job.agent && { agent: job.agent }),
    tools: job.tools ?? NO_REMOTE_TOOLS,
    folders: [],
    approvals: job.approvalMode,
    executionTarget: {
      kind: 'remote',
      connectionId,
      directory,
      ...(environmentId !== null && { projectId: job.projectId, environmentId }),
    },
  };
}
