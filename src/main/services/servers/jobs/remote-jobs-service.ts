/** The jobs of the user's servers, which keep them, start their runs and remember how these went. */
import { hash, randomBytes } from 'node:crypto';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  projectJob,
  type RemoteJobChange,
  type RemoteJobDraft,
  type RemoteJobRun,
  type RemoteJobView,
  remoteJobDraftSchema,
  type ServerJob,
} from '../../../../domain/servers/server-jobs.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import type { Store } from '../../store/store.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import { advanceHandoff, type ClaimLocalTask, type HandoffServices } from './handoff.ts';
import { HandoffRecords, type ScheduleHandoff } from './handoff-records.ts';
import { type Awaited, directPlace } from './job-place.ts';
import { JobRequests } from './job-requests.ts';

export interface RemoteJobsOptions {
  readonly store: Store;
  readonly connections: Pick<
    RemoteConnections,
    'get' | 'projects' | 'models' | 'directControl' | 'requestControl'
  >;
  readonly claimLocalTask: ClaimLocalTask;
  /** The hand-over of a task of this computer has come further. */
  readonly ownerChanged: (taskId: string) => void;
}

export class RemoteJobsService {
  readonly #services: HandoffServices;
  readonly #operations = new SerialQueue();
  readonly #lifetimes = new OperationEpochs('remote-schedule-operation-cancelled');

  constructor({ store, connections, claimLocalTask, ownerChanged }: RemoteJobsOptions) {
    this.#services = {
      servers: connections,
      requests: new JobRequests(connections),
      records: new HandoffRecords(store, ownerChanged),
      claim: claimLocalTask,
    };
  }

  /** Without their prompts, which can be long. */
  async list(connectionId: string): Promise<readonly RemoteJobView[]> {
    const jobs = await this.#services.requests.list(connectionId);
    return jobs.map(job => {
      const { prompt: _, ...view } = this.#view(connectionId, job);
      return view;
    });
  }

  /** One job with all that an editor needs. */
  async job(connectionId: string, jobId: string): Promise<RemoteJobView> {
    this.#assertEditable(connectionId);
    const job = await this.#services.requests.get(connectionId, jobId);
    if (job.id !== jobId || !job.prompt || !job.schedule || !job.model) {
      throw new VerdalError('remote-scheduled-profile-unavailable');
    }
    return { ...this.#view(connectionId, job), editable: true };
  }

  runs(connectionId: string): Promise<readonly RemoteJobRun[]> {
    return this.#services.requests.runs(connectionId);
  }

  /** The same draft makes one job, however often it is tried. */
  create(connectionId: string, asked: RemoteJobDraft): Promise<RemoteJobView> {
    // Its fields now stand in their one order.
    const draft = remoteJobDraftSchema.parse(asked);
    const fingerprint = hash('sha256', JSON.stringify(draft));
    return this.#ordered(connectionId, async answered => {
      const { records } = this.#services;
      const { requestId, localTaskId } = draft;
      const known = records.of(connectionId).find(record => {
        if (requestId !== undefined) return record.input.requestId === requestId;
        const counts = record.phase !== 'revoked' || localTaskId !== undefined;
        return record.fingerprint === fingerprint && counts;
      });
      if (known && known.fingerprint !== fingerprint) {
        throw new VerdalError('schedule-handoff-idempotency-conflict');
      }
      if (known?.phase === 'revoked') throw new VerdalError('remote-schedule-revoked');
      const record =
        known ??
        records.save({
          id: `ho_${randomBytes(16).toString('hex')}`,
          connectionId,
          fingerprint,
          input: draft,
          ownershipGeneration: 1,
          phase: 'intent',
          jobId: null,
          revision: null,
        });
      const job = await advanceHandoff(this.#services, record, answered);
      return this.#view(connectionId, job);
    });
  }

  /** Goes on with a hand-over that broke off. */
  resume(connectionId: string, jobId: string, revision: number): Promise<RemoteJobView> {
    return this.#ordered(connectionId, async answered => {
      const records = this.#services.records.of(connectionId);
      const known = records.find(record => record.jobId === jobId);
      const observed = known
        ? undefined
        : await this.#pendingJob(connectionId, jobId, records, answered);
      const record = known ?? records.find(({ id }) => id === observed?.handoffId);
      if (!record) throw new VerdalError('schedule-handoff-not-found');
      if (record.phase === 'revoked') throw new VerdalError('remote-schedule-revoked');
      const seen = observed?.revision ?? record.revision;
      if (seen !== revision && (observed || record.phase !== 'unknown')) {
        throw new VerdalError('schedule-handoff-revision-conflict');
      }
      const job = await advanceHandoff(this.#services, record, answered, observed);
      return this.#view(connectionId, job);
    });
  }

  update(
    connectionId: string,
    jobId: string,
    revision: number,
    change: RemoteJobChange,
  ): Promise<RemoteJobView> {
    this.#assertEditable(connectionId);
    return this.#ordered(connectionId, async answered => {
      const { requests, servers } = this.#services;
      const jobs = await answered(requests.list(connectionId));
      const before = jobs.find(({ id }) => id === jobId);
      if (before?.ownership !== 'server') throw new VerdalError('remote-schedule-owner-mismatch');
      if (before.revision !== revision) {
        throw new VerdalError('schedule-handoff-revision-conflict');
      }
      if (before.activeRun !== null) throw new VerdalError('remote-scheduled-active-run');
      const place = await directPlace(servers, connectionId, change, answered);
      const { modelId: _, reasoningEffort: __, ...fields } = change;
      const body = { ...fields, ...place, revision };
      const job = await answered(requests.update(connectionId, jobId, body));
      const isSame =
        job.id === jobId &&
        job.ownership === 'server' &&
        job.ownershipGeneration === before.ownershipGeneration &&
        job.handoffId === before.handoffId &&
        job.revision > revision;
      if (!isSame) throw new VerdalError('remote-schedule-owner-mismatch');
      return this.#view(connectionId, job);
    });
  }

  async setEnabled(
    connectionId: string,
    jobId: string,
    revision: number,
    enabled: boolean,
  ): Promise<RemoteJobView> {
    const { requests } = this.#services;
    const job = await requests.update(connectionId, jobId, { revision, enabled });
    return this.#view(connectionId, job);
  }

  run(connectionId: string, jobId: string, revision: number): Promise<void> {
    return this.#services.requests.run(connectionId, jobId, revision);
  }

  remove(connectionId: string, jobId: string, revision: number): Promise<void> {
    return this.#ordered(connectionId, async answered => {
      const { requests, records } = this.#services;
      await answered(requests.remove(connectionId, jobId, revision));
      for (const record of records.of(connectionId)) {
        if (record.jobId === jobId && record.phase !== 'revoked') records.revoke(record);
      }
    });
  }

  /** What is under way for the server ends without writing anything more. */
  forgetConnection(connectionId: string): void {
    this.#lifetimes.advance(connectionId);
    this.#services.records.forget(connectionId);
  }

  /** A job whose creation was never answered: only the server knows its id. */
  async #pendingJob(
    connectionId: string,
    jobId: string,
    records: readonly ScheduleHandoff[],
    answered: Awaited,
  ): Promise<ServerJob> {
    const waiting = records.filter(record => record.jobId === null && record.phase !== 'revoked');
    const jobs =
      waiting.length === 0 ? [] : await answered(this.#services.requests.list(connectionId));
    const job = jobs.find(({ id, ownership }) => id === jobId && ownership === 'pending');
    const record = waiting.find(({ id }) => id === job?.handoffId);
    if (job && record?.ownershipGeneration === job.ownershipGeneration) return job;
    throw new VerdalError('schedule-handoff-not-found');
  }

  #view(connectionId: string, job: ServerJob): RemoteJobView {
    const record = this.#services.records
      .of(connectionId)
      .find(({ id, phase }) => id === job.handoffId && phase !== 'intent');
    const localTaskId = record?.input.localTaskId;
    return { ...projectJob(job), ...(localTaskId !== undefined && { localTaskId }) };
  }

  #assertEditable(connectionId: string): void {
    if (this.#services.servers.get(connectionId).kind === 'opencode') return;
    throw new VerdalError('remote-scheduled-settings-unavailable');
  }

  /** One after another for each server, until it is forgotten. */
  #ordered<T>(connectionId: string, work: (answered: Awaited) => Promise<T>): Promise<T> {
    const assertCurrent = this.#lifetimes.capture(connectionId);
    const answered: Awaited = async answer => {
      try {
        return await answer;
      } finally {
        assertCurrent();
      }
    };
    return this.#operations.run(connectionId, () => {
      assertCurrent();
      return answered(work(answered));
    });
  }
}
