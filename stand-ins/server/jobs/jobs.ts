/** The jobs of a server: one for each hand-over, and nothing runs before the job is activated. */
import { randomBytes, randomUUID } from 'node:crypto';
import { z } from 'zod';
import { nextRunAfter } from '../../../src/domain/schedules/next-runs.ts';
import {
  remoteRevisionSchema,
  type ServerJob,
  serverJobSchema,
  serverRunsSchema,
} from '../../../src/domain/servers/server-jobs.ts';
import { transferIdSchema } from '../../../src/domain/servers/transfer-manifest.ts';
import { KeptState } from '../../kept-state.ts';
import { parsed, Refusal } from '../answer.ts';
import { JobRuns, type RunPlace } from './job-runs.ts';

const CHECK_MS = 500;

const whichSchema = z.object({ id: transferIdSchema, revision: remoteRevisionSchema });
const storedSchema = z.object({
  jobs: z.array(serverJobSchema),
  runs: serverRunsSchema,
  /** The hand-overs whose jobs were removed: these never come back. */
  removed: z.array(z.string()),
});

export class Jobs implements Disposable {
  readonly #kept: KeptState<z.infer<typeof storedSchema>>;
  readonly #runs: JobRuns;
  readonly #timer: NodeJS.Timeout;

  constructor(file: string, place: RunPlace) {
    this.#kept = new KeptState(file, storedSchema, { jobs: [], runs: [], removed: [] });
    this.#runs = new JobRuns(this.#kept, place, jobId => this.#change(jobId, { activeRun: null }));
    this.#timer = setInterval(() => this.#startDue(), CHECK_MS).unref();
  }

  [Symbol.dispose](): void {
    clearInterval(this.#timer);
    this.#runs[Symbol.dispose]();
  }

  readonly operations = {
    'jobs.list': () => this.#kept.value.jobs,
    'jobs.runs': () => this.#kept.value.runs,
    'jobs.get': (payload: unknown) => {
      const { id } = parsed(whichSchema.pick({ id: true }), payload);
      return this.#known(id);
    },

    'jobs.create': (payload: unknown) => {
      const job = parsed(serverJobSchema, {
        ...Object(payload),
        id: `job_${randomUUID()}`,
        revision: 1,
        ownership: 'pending',
        next: null,
        activeRun: null,
        editable: true,
      });
      const { jobs, removed } = this.#kept.value;
      const known = jobs.find(({ handoffId }) => handoffId === job.handoffId);
      if (known) return known;
      if (removed.includes(job.handoffId)) throw new Refusal(410, 'schedule-handoff-removed');
      jobs.push(job);
      this.#kept.save();
      return job;
    },

    'jobs.activate': (payload: unknown) => {
      const job = this.#current(payload);
      return this.#revise(job, { ownership: 'server' });
    },

    'jobs.update': (payload: unknown) => {
      const job = this.#current(payload);
      return this.#revise(parsed(serverJobSchema, { ...job, ...Object(payload) }), {});
    },

    'jobs.remove': (payload: unknown) => {
      const job = this.#current(payload);
      if (job.activeRun !== null) throw new Refusal(409, 'job-running-or-revision-conflict');
      const { value } = this.#kept;
      value.jobs = value.jobs.filter(({ id }) => id !== job.id);
      value.removed.push(job.handoffId);
      this.#kept.save();
      return { removed: true };
    },

    'jobs.run': (payload: unknown) => {
      const job = this.#current(payload);
      const isReady = job.ownership === 'server' && job.activeRun === null;
      if (!isReady) throw new Refusal(409, 'job-running-or-revision-conflict');
      this.#start(job, Date.now());
      return { started: true };
    },
  };

  #startDue(): void {
    const now = Date.now();
    for (const job of this.#kept.value.jobs) {
      if (job.next === null || job.next.at > now || job.activeRun !== null) continue;
      const { at } = job.next;
      this.#start(this.#change(job.id, { next: nextOf(job, now) }), at);
    }
  }

  #start(job: ServerJob, dueAt: number): void {
    const activeRun = `run_${randomBytes(16).toString('hex')}`;
    this.#runs.start(this.#change(job.id, { activeRun }), activeRun, dueAt);
  }

  #revise(job: ServerJob, change: Partial<ServerJob>): ServerJob {
    const revised = { ...job, ...change, revision: job.revision + 1 };
    return this.#change(job.id, { ...revised, next: nextOf(revised, Date.now()) });
  }

  #change(id: string, change: Partial<ServerJob>): ServerJob {
    const changed = { ...this.#known(id), ...change };
    const { value } = this.#kept;
    value.jobs = value.jobs.map(job => (job.id === id ? changed : job));
    this.#kept.save();
    return changed;
  }

  #current(payload: unknown): ServerJob {
    const { id, revision } = parsed(whichSchema, payload);
    const job = this.#known(id);
    if (job.revision !== revision) throw new Refusal(409, 'job-revision-conflict');
    return job;
  }

  #known(id: string): ServerJob {
    const job = this.#kept.value.jobs.find(job => job.id === id);
    if (!job) throw new Refusal(404, 'schedule-removed');
    return job;
  }
}

/** By the clock of this computer, whatever the time zone of the job. */
function nextOf({ ownership, enabled, schedule }: ServerJob, now: number): ServerJob['next'] {
  const at = ownership === 'server' && enabled && schedule ? nextRunAfter(schedule, now) : null;
  return at === null ? null : { at, wallKey: new Date(at).toISOString() };
}
