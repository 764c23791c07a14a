import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { RemoteJobRun, RemoteJobView } from '../../domain/servers/server-jobs.ts';

/** What a server starts by itself, as it was last told. */
export interface ServerJobs {
  /** Null until the server has told them once. */
  readonly jobs: readonly RemoteJobView[] | null;
  readonly runs: readonly RemoteJobRun[];
  /** Why not all of this is new. */
  readonly failure?: unknown;
}

export const UNKNOWN_JOBS: ServerJobs = Object.freeze({ jobs: null, runs: [] });

/** A job among the scheduled tasks of its computer. */
export function serverJobKey(connectionId: string, jobId: string): string {
  return `${connectionId} ${jobId}`;
}

/** A task that a server took over is shown as the job that the server has of it. */
export function tasksWithoutJob(
  tasks: readonly ScheduledTask[],
  jobs: readonly RemoteJobView[],
): readonly ScheduledTask[] {
  const taken = new Set(jobs.map(({ localTaskId }) => localTaskId));
  return tasks.filter(({ id, remoteOwner }) => remoteOwner?.phase !== 'revoked' && !taken.has(id));
}
