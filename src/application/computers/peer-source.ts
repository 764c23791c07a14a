/** What the application of another computer knows, as far as the lists of this window show it. */
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { MessageSearchHit } from '../../domain/search/message-search.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type { RemoteJobView } from '../../domain/servers/server-jobs.ts';
import { tasksWithoutJob } from '../schedules/server-jobs.ts';

export interface PeerSource {
  readonly tasks: readonly ScheduledTask[];
  readonly servers: readonly RemoteConnectionInfo[];
  /** What those servers start by themselves. */
  readonly jobs: readonly PeerJob[];
  /** For the newest search in messages; empty without one. */
  readonly hits: readonly MessageSearchHit[];
}

export interface PeerJob {
  readonly connectionId: string;
  readonly job: RemoteJobView;
}

export const EMPTY_PEER_SOURCE: PeerSource = Object.freeze({
  tasks: [],
  servers: [],
  jobs: [],
  hits: [],
});

/** Tells a scheduled task of another computer from those of this one. */
export function peerTaskKey(deviceId: string, taskId: string): string {
  return `${deviceId}:${taskId}`;
}

/** Those that run on the other computer itself, as far as it knows. */
export function peerTasks({ tasks, jobs }: PeerSource): readonly ScheduledTask[] {
  return tasksWithoutJob(
    tasks,
    jobs.map(({ job }) => job),
  ).filter(({ remoteOwner }) => remoteOwner?.phase !== 'server');
}

export function peerJobs({ jobs }: PeerSource): readonly PeerJob[] {
  return jobs.filter(({ job }) => job.ownership !== 'revoked');
}
