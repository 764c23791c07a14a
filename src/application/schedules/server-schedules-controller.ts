/** What the screens do with the tasks that the user's servers start by themselves. */
import { remoteJobRunSettings } from '../../domain/servers/job-run-settings.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type { RemoteJobRun, RemoteJobView } from '../../domain/servers/server-jobs.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { readServerValue, storeServerValue } from '../servers/server-values.ts';

export interface ServerJobs {
  readonly jobs: readonly RemoteJobView[];
  readonly runs: readonly RemoteJobRun[];
  /** Why not all of this is new. */
  readonly failure?: unknown;
}

const NO_JOBS: ServerJobs = { jobs: [], runs: [] };

export class ServerSchedulesController {
  readonly #core: Pick<ControllerDeps, 'ports' | 'selectChat' | 'claimNavigation'>;

  constructor(core: Pick<ControllerDeps, 'ports' | 'selectChat' | 'claimNavigation'>) {
    this.#core = core;
  }

  /** As the server last told it. */
  known(connectionId: string): ServerJobs {
    return readServerValue<ServerJobs>(this, keyOf(connectionId)) ?? NO_JOBS;
  }

  /** What can't be read now stays as it was known; never fails. */
  async read(connectionId: string): Promise<ServerJobs> {
    const { remote } = this.#core.ports;
    const [jobs, runs] = await Promise.allSettled([
      remote.jobs(connectionId),
      remote.jobRuns(connectionId),
    ]);
    const known = this.known(connectionId);
    const failed = [jobs, runs].find(outcome => outcome.status === 'rejected');
    const told: ServerJobs = {
      jobs: jobs.status === 'fulfilled' ? jobs.value : known.jobs,
      runs: runs.status === 'fulfilled' ? runs.value : known.runs,
      ...(failed && { failure: failed.reason }),
    };
    storeServerValue(this, keyOf(connectionId), told);
    return told;
  }

  async setEnabled(connectionId: string, job: RemoteJobView, enabled: boolean): Promise<void> {
    await this.#core.ports.remote.setJobEnabled(connectionId, job.id, job.revision, enabled);
  }

  run(connectionId: string, { id, revision }: RemoteJobView): Promise<void> {
    return this.#core.ports.remote.runJob(connectionId, id, revision);
  }

  /** Goes on with a hand-over that broke off. */
  async resume(connectionId: string, { id, revision }: RemoteJobView): Promise<void> {
    await this.#core.ports.remote.resumeJob(connectionId, id, revision);
  }

  remove(connectionId: string, { id, revision }: RemoteJobView): Promise<void> {
    return this.#core.ports.remote.removeJob(connectionId, id, revision);
  }

  /** Shows the run as a chat, unless the user has gone elsewhere meanwhile. */
  async openRun(
    { id, kind }: RemoteConnectionInfo,
    job: RemoteJobView,
    run: RemoteJobRun,
  ): Promise<void> {
    const { ports, selectChat, claimNavigation } = this.#core;
    const settings = remoteJobRunSettings(id, kind, job, run);
    if (!settings || run.sessionId === null) return;
    const isStillHere = claimNavigation();
    const chat = await ports.remote.attach(settings, run.sessionId, job.name);
    if (isStillHere()) selectChat(chat.id);
  }
}

function keyOf(connectionId: string): string {
  return `jobs|${connectionId}`;
}
