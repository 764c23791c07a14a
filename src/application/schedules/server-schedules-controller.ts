/** What the screens do with the tasks that the user's servers start by themselves. */
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import { remoteJobRunSettings } from '../../domain/servers/job-run-settings.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type {
  RemoteJobChange,
  RemoteJobRun,
  RemoteJobView,
} from '../../domain/servers/server-jobs.ts';
import { projectForDirectory } from '../../domain/servers/server-tasks.ts';
import { executionTargetOf, type TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { jobAsScheduledTask, jobSettings } from './job-task.ts';
import { type ServerJobs, UNKNOWN_JOBS } from './server-jobs.ts';

type ServerSchedulesDeps = Pick<
  ControllerDeps,
  'store' | 'optimistic' | 'ports' | 'selectChat' | 'claimNavigation' | 'reloadProjectHomes'
>;

type ServerName = Pick<RemoteConnectionInfo, 'id' | 'kind'>;

export interface EditableJob {
  readonly connection: RemoteConnectionInfo;
  readonly job: RemoteJobView;
  /** The same for the editor of scheduled tasks. */
  readonly task: ScheduledTask;
}

/** What the editor knows of a job. */
export interface ServerScheduleInput
  extends Pick<
    RemoteJobChange,
    'name' | 'prompt' | 'schedule' | 'timezone' | 'enabled' | 'reasoningEffort' | 'cloudBudget'
  > {
  readonly settings: TaskSettings;
  /** The one that is changed; absent for a new one. */
  readonly job?: RemoteJobView | undefined;
  /** The same request makes one job and copies each folder once, however often it is saved. */
  readonly requestId: string;
  /** The task of this computer whose place a new job takes. */
  readonly localTaskId?: string | undefined;
}

export class ServerSchedulesController {
  readonly #core: ServerSchedulesDeps;
  /** The newest reading of each server: the answers of older ones are dropped. */
  readonly #reads = new Map<string, symbol>();

  constructor(core: ServerSchedulesDeps) {
    this.#core = core;
  }

  /** What can't be read now stays as it was known. Never fails; answers whether the jobs are new. */
  async read(connectionId: string): Promise<boolean> {
    const { ports, store } = this.#core;
    const own = Symbol(connectionId);
    this.#reads.set(connectionId, own);
    const [jobs, runs] = await Promise.allSettled([
      ports.remote.jobs(connectionId),
      ports.remote.jobRuns(connectionId),
    ]);
    const failed = [jobs, runs].find(outcome => outcome.status === 'rejected');
    const isRead = jobs.status === 'fulfilled';
    if (this.#reads.get(connectionId) !== own) return isRead;
    store.patch(({ serverJobs }) => {
      const known = serverJobs[connectionId] ?? UNKNOWN_JOBS;
      const told: ServerJobs = {
        // One that was revoked never starts again.
        jobs: isRead ? jobs.value.filter(({ ownership }) => ownership !== 'revoked') : known.jobs,
        runs: runs.status === 'fulfilled' ? runs.value : known.runs,
        ...(failed && { failure: failed.reason }),
      };
      return { serverJobs: { ...serverJobs, [connectionId]: told } };
    });
    return isRead;
  }

  /** Fails when the server can't be reached. */
  async connect(connectionId: string): Promise<void> {
    const { status, error } = await this.#core.ports.remote.connect(connectionId);
    if (status !== 'connected') throw new VerdalError(error ?? 'remote-connection-failed');
    await this.read(connectionId);
  }

  /** The job with its prompt, unless it can't be changed now. */
  async editable(connection: RemoteConnectionInfo, jobId: string): Promise<EditableJob> {
    const job = await this.#core.ports.remote.job(connection.id, jobId);
    const task = jobAsScheduledTask(connection, job);
    const isFree = job.id === jobId && job.ownership === 'server' && job.activeRun === null;
    if (!task || !isFree) throw new VerdalError('remote-scheduled-edit-unavailable');
    return { connection, job, task };
  }

  setEnabled(connectionId: string, job: RemoteJobView, enabled: boolean): Promise<void> {
    const { id, revision } = job;
    return this.#change(
      connectionId,
      id,
      jobs => jobs.map(one => (one.id === id ? { ...one, enabled } : one)),
      () => this.#core.ports.remote.setJobEnabled(connectionId, id, revision, enabled),
      `enabled: ${enabled}`,
    );
  }

  remove(connectionId: string, { id, revision }: RemoteJobView): Promise<void> {
    return this.#change(
      connectionId,
      id,
      jobs => jobs.filter(job => job.id !== id),
      () => this.#core.ports.remote.removeJob(connectionId, id, revision),
      'remove',
    );
  }

  run(connectionId: string, { id, revision }: RemoteJobView): Promise<void> {
    return this.#thenRead(connectionId, this.#core.ports.remote.runJob(connectionId, id, revision));
  }

  /** Goes on with a hand-over that broke off. */
  resume(connectionId: string, { id, revision }: RemoteJobView): Promise<void> {
    const { remote } = this.#core.ports;
    return this.#thenRead(connectionId, remote.resumeJob(connectionId, id, revision));
  }

  /** Shows the run as a chat, unless the user has gone elsewhere meanwhile. */
  async openRun({ id, kind }: ServerName, job: RemoteJobView, run: RemoteJobRun): Promise<void> {
    const { ports, selectChat, claimNavigation } = this.#core;
    const settings = remoteJobRunSettings(id, kind, job, run);
    if (!settings || run.sessionId === null) return;
    const isStillHere = claimNavigation();
    const chat = await ports.remote.attach(settings, run.sessionId, job.name);
    if (isStillHere()) selectChat(chat.id);
  }

  /** `onPrepared` is told where on the server the task works, before the server is told of it. */
  async save(
    { id: connectionId, kind }: ServerName,
    input: ServerScheduleInput,
    onPrepared: (settings: TaskSettings) => void,
  ): Promise<void> {
    const { remote } = this.#core.ports;
    const { job, requestId, localTaskId, settings: asked, reasoningEffort, ...decided } = input;
    const isDirect = kind === 'opencode';
    const settings =
      isDirect && !staysWhereItWorks(job, asked) ? await this.#prepared(asked, requestId) : asked;
    const target = executionTargetOf(settings);
    const isThere = target.kind === 'remote' && target.connectionId === connectionId;
    const hasFoldersHere = isDirect && settings.folders.length > 0;
    if (!isThere || hasFoldersHere) throw new VerdalError('schedule-target-unavailable');
    const projects = await remote.projects(connectionId);
    const project = isDirect
      ? projectForDirectory(projects, target.directory)
      : projects.find(({ id }) => id === target.projectId);
    if (!project) throw new VerdalError('schedule-target-unavailable');
    const draft: RemoteJobChange = {
      ...decided,
      ...jobSettings(kind, settings, target),
      projectId: project.id,
      ...(isDirect && reasoningEffort !== undefined && { reasoningEffort }),
    };
    onPrepared(settings);
    const saving = job
      ? remote.updateJob(connectionId, job.id, job.revision, draft)
      : remote.createJob(connectionId, {
          ...draft,
          requestId,
          ...(localTaskId !== undefined && { localTaskId }),
        });
    await this.#thenRead(connectionId, saving);
  }

  /** Its project may live on the server from now on. */
  async #prepared(settings: TaskSettings, requestId: string): Promise<TaskSettings> {
    const { ports, reloadProjectHomes } = this.#core;
    try {
      return await ports.remote.prepareProject(settings, requestId);
    } finally {
      void reloadProjectHomes();
    }
  }

  #change(
    connectionId: string,
    jobId: string,
    change: (jobs: readonly RemoteJobView[]) => readonly RemoteJobView[],
    act: () => Promise<unknown>,
    intent: string,
  ): Promise<void> {
    const changing = this.#core.optimistic.run(
      `server-job:${connectionId}:${jobId}`,
      {
        select: ({ serverJobs }) => serverJobs,
        change: serverJobs => {
          const known = serverJobs[connectionId];
          if (!known?.jobs) return {};
          const changed = { ...known, jobs: change(known.jobs) };
          return { serverJobs: { ...serverJobs, [connectionId]: changed } };
        },
      },
      act,
      intent,
    );
    return this.#thenRead(connectionId, changing);
  }

  /** A refusal often means that the job is no longer as it is shown; nobody waits for that. */
  async #thenRead(connectionId: string, work: Promise<unknown>): Promise<void> {
    try {
      await work;
    } catch (error) {
      void this.read(connectionId);
      throw error;
    }
    await this.read(connectionId);
  }
}

/** It may work in a project that was made elsewhere, of which this computer has no folder to copy. */
function staysWhereItWorks(job: RemoteJobView | undefined, settings: TaskSettings): boolean {
  const target = executionTargetOf(settings);
  return (
    job !== undefined &&
    settings.folders.length === 0 &&
    target.kind === 'remote' &&
    target.directory === job.directory
  );
}
