/**
 * Has a service transcribe a call: it is uploaded once under a key of its own, and asked for until it
 * is done. Whoever comes back with the same key finds the same job.
 */
import { setTimeout as pause } from 'node:timers/promises';
import {
  TRANSCRIPTION_STAGES,
  type TranscriptionStage,
  type TranscriptResult,
} from '../../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import { backoffMs } from '../../../../shared/backoff.ts';
import { resultOf } from './job-result.ts';
import {
  JobGone,
  RemoteTranscriptionError,
  type ServiceAnswer,
  ServiceRequests,
  type ServiceRequestsOptions,
  TryAgain,
} from './service-requests.ts';

const REMOTE_STALL_MS = 30 * 60_000;
const REMOTE_MAX_MS = 6 * 3_600_000;
const REMOTE_REQUEST_TIMEOUT_MS = 2 * 60_000;
const REMOTE_UPLOAD_TIMEOUT_MS = 30 * 60_000;

const JOB_ID_MAX = 200;
const FAILURE_CODE = /^[a-z0-9-]{1,64}$/;

export interface RemoteEngineOptions extends ServiceRequestsOptions {
  readonly log?: (line: string) => void;
  readonly now?: () => number;
  readonly pollMs?: number;
  readonly retryMs?: number;
  readonly maxRetryMs?: number;
  readonly stallMs?: number;
  readonly maxMs?: number;
}

export interface RemoteJobRequest {
  /** Another attempt at the same call has another key. */
  readonly key: string;
  readonly file: string;
  /** Known from an earlier run. */
  readonly jobId: string | null;
  readonly signal: AbortSignal;
  readonly onJob: (jobId: string) => void;
  readonly onProgress: (stage: TranscriptionStage, fraction: number) => void;
}

/** How long a job has taken, and when it last got on. */
interface Watch {
  readonly started: number;
  moved: number;
  last: string;
  isRunning: boolean;
}

export class RemoteEngine {
  readonly #options: RemoteEngineOptions;
  readonly #requests: ServiceRequests;
  readonly #now: () => number;

  constructor(options: RemoteEngineOptions) {
    this.#options = options;
    this.#requests = new ServiceRequests(options);
    this.#now = options.now ?? Date.now;
  }

  async transcribe(request: RemoteJobRequest): Promise<TranscriptResult> {
    const { signal, onJob } = request;
    const started = this.#now();
    const watch: Watch = { started, moved: started, last: '', isRunning: false };
    let { jobId } = request;
    let failures = 0;
    let vanished = 0;
    for (;;) {
      signal.throwIfAborted();
      try {
        if (jobId === null) {
          jobId = (await this.#lookUp(request, watch)) ?? (await this.#create(request, watch));
          onJob(jobId);
        }
        return await this.#poll(jobId, request, watch);
      } catch (error) {
        if (error instanceof JobGone) {
          jobId = null;
          watch.isRunning = false;
          // The first is looked for at once. A service that keeps losing them isn't flooded.
          if (vanished++ > 0) await this.#wait(null, failures++, watch, jobId, signal);
        } else if (error instanceof TryAgain) {
          await this.#wait(error.waitMs, failures++, watch, jobId, signal);
        } else {
          throw error;
        }
      }
    }
  }

  /** Never fails: a job that is left there ends by itself. */
  async cancel(jobId: string): Promise<void> {
    const limits = { timeoutMs: REMOTE_REQUEST_TIMEOUT_MS, signal: new AbortController().signal };
    await this.#requests.remove(jobId, limits).catch(() => {});
  }

  async #lookUp({ key, signal }: RemoteJobRequest, watch: Watch): Promise<string | null> {
    try {
      const found = await this.#requests.find(key, this.#limits(watch, null, signal));
      return found.status === 'failed' ? null : jobIdOf(found);
    } catch (error) {
      // Some services can't look a key up.
      const isUnknown =
        error instanceof JobGone ||
        (error instanceof RemoteTranscriptionError && [400, 405].includes(error.status));
      if (isUnknown) return null;
      throw error;
    }
  }

  async #create({ key, file, signal }: RemoteJobRequest, watch: Watch): Promise<string> {
    const limits = this.#limits(watch, null, signal, REMOTE_UPLOAD_TIMEOUT_MS);
    const jobId = jobIdOf(await this.#requests.create(key, file, limits));
    return jobId ?? fail('remote-invalid');
  }

  async #poll(
    jobId: string,
    { signal, onProgress }: RemoteJobRequest,
    watch: Watch,
  ): Promise<TranscriptResult> {
    const { pollMs = 2000 } = this.#options;
    for (;;) {
      signal.throwIfAborted();
      const job = await this.#requests.read(jobId, this.#limits(watch, jobId, signal));
      if (job.status === 'done') return resultOf(job.result) ?? fail('remote-invalid');
      if (job.status === 'failed') throw new RemoteTranscriptionError(failureOf(job));
      const stage = TRANSCRIPTION_STAGES.find(known => known === job.stage);
      const progress = typeof job.progress === 'number' ? job.progress || 0 : 0;
      this.#follow(job, watch);
      onProgress(
        stage ?? (job.status === 'queued' ? 'prepare' : 'recognize'),
        Math.min(Math.max(progress, 0), 1),
      );
      await pause(Math.min(pollMs, this.#remaining(watch, jobId)), undefined, { signal });
    }
  }

  #follow({ status, stage, progress, position }: ServiceAnswer, watch: Watch): void {
    const report = [status, stage, progress, position].join('|');
    watch.isRunning = status === 'running';
    if (report === watch.last) return;
    watch.last = report;
    watch.moved = this.#now();
  }

  async #wait(
    askedMs: number | null,
    failures: number,
    watch: Watch,
    jobId: string | null,
    signal: AbortSignal,
  ): Promise<void> {
    const { retryMs = 1000, maxRetryMs = 60_000, log } = this.#options;
    const wished = Math.min(askedMs ?? backoffMs(failures, retryMs, maxRetryMs), maxRetryMs);
    const wait = Math.min(wished, this.#remaining(watch, jobId));
    log?.(`transcription service unavailable; retrying in ${Math.round(wait / 1000)} s`);
    await pause(wait, undefined, { signal });
  }

  #limits(
    watch: Watch,
    jobId: string | null,
    signal: AbortSignal,
    longest = REMOTE_REQUEST_TIMEOUT_MS,
  ) {
    const left = Math.min(longest, this.#remaining(watch, jobId));
    return { timeoutMs: Math.max(1, Math.floor(left)), signal };
  }

  /** Gives up a job that stands still, or takes for ever. */
  #remaining(watch: Watch, jobId: string | null): number {
    const { stallMs = REMOTE_STALL_MS, maxMs = REMOTE_MAX_MS, log } = this.#options;
    const now = this.#now();
    const stall = watch.isRunning ? watch.moved + stallMs - now : Number.POSITIVE_INFINITY;
    const left = Math.min(stall, watch.started + maxMs - now);
    if (left > 0) return left;
    log?.(`transcription service: job ${stall <= 0 ? 'stalled' : 'too long'}; giving up`);
    if (jobId !== null) void this.cancel(jobId);
    return fail('server-unavailable');
  }
}

function jobIdOf({ id }: ServiceAnswer): string | null {
  return typeof id === 'string' && id !== '' && id.length <= JOB_ID_MAX ? id : null;
}

function failureOf({ error }: ServiceAnswer): string {
  const fallback: TranscriptionError = 'remote-failed';
  return typeof error === 'string' && FAILURE_CODE.test(error) ? error : fallback;
}

function fail(code: TranscriptionError): never {
  throw new RemoteTranscriptionError(code);
}
