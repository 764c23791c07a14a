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
