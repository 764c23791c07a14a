/**
 * Has the heavy work on audio done in a process of its own, one job at a time. That process may crash
 * or hang inside the speech models: its job is then tried once more in a new one.
 */
import type { TranscriptResult } from '../../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import type { ForkWorker, WorkerProcess } from '../../../../shell/system/worker-process.ts';
import type { SpeechWorker } from '../service/service-parts.ts';
import { WorkerDeadline } from './worker-deadline.ts';
import {
  type OnStage,
  WORKER_VARIABLE,
  type WorkerJob,
  type WorkerJobOf,
  type WorkerMessage,
  workerMessageSchema,
} from './worker-protocol.ts';

/** For so long the loaded models wait for more work. */
const IDLE_MS = 60_000;
const STALL_MS = 15 * 60_000;
const ATTEMPTS = 2;
const COMPLAINT_CHARS = 2000;

/** How a job fails whose signal fired. */
const WORKER_CANCELLED = 'cancelled';
const CLOSED = 'worker-closed';

export interface WorkerClientOptions {
  readonly modulePath: string;
  readonly fork: ForkWorker;
  readonly log: (line: string) => void;
  readonly idleMs?: number;
  readonly stallMs?: number;
}

type Job<Type extends WorkerJob['type']> = Omit<WorkerJobOf<Type>, 'type'>;
type Answer = Exclude<WorkerMessage, { type: 'log' | 'progress' | 'failed' }>;

interface Task {
  readonly job: WorkerJob;
  readonly onStage: OnStage | undefined;
  readonly succeed: (answer: Answer) => void;
  readonly fail: (error: unknown) => void;
  attempts: number;
}

export class WorkerClient implements SpeechWorker {
  readonly #options: WorkerClientOptions;
  readonly #waiting: Task[] = [];
  readonly #idle: WorkerDeadline;
  readonly #stall: WorkerDeadline;
  #running: Task | undefined;
  #process: WorkerProcess | undefined;
  #isDisposed = false;

  constructor(options: WorkerClientOptions) {
    this.#options = options;
    const { idleMs = IDLE_MS, stallMs = STALL_MS } = options;
    this.#idle = new WorkerDeadline(idleMs, () => {
      this.#log(': idle, stopping');
      this.#endProcess();
    });
    this.#stall = new WorkerDeadline(stallMs, () => {
      this.#log(`: no word for ${Math.round(stallMs / 60_000)} min; stopping it`);
      this.#process?.kill();
    });
  }

  async transcribe(
    job: Job<'transcribe'>,
    onStage: OnStage,
    signal: AbortSignal,
  ): Promise<TranscriptResult> {
    const answer = await this.#run({ type: 'transcribe', ...job }, signal, onStage);
    return answer.type === 'done' ? answer.result : unexpected();
  }

  async measure(job: Job<'measure'>): Promise<number> {
    const answer = await this.#run({ type: 'measure', ...job });
    return answer.type === 'measured' ? answer.rtf : unexpected();
  }

  async encode(job: Job<'encode'>, signal?: AbortSignal): Promise<number> {
    const answer = await this.#run({ type: 'encode', ...job }, signal);
    return answer.type === 'coded' ? answer.value : unexpected();
  }

  async decode(job: Job<'decode'>, signal?: AbortSignal): Promise<number> {
    const answer = await this.#run({ type: 'decode', ...job }, signal);
    return answer.type === 'coded' ? answer.value : unexpected();
  }

  dispose(): void {
    this.#isDisposed = true;
    const unfinished = [this.#running, ...this.#waiting.splice(0)];
    this.#running = undefined;
    this.#endProcess();
    for (const task of unfinished) task?.fail(new Error(CLOSED));
  }

  #run(job: WorkerJob, signal?: AbortSignal, onStage?: OnStage): Promise<Answer> {
    if (this.#isDisposed) return Promise.reject(new Error(CLOSED));
    if (signal?.aborted) return Promise.reject(new Error(WORKER_CANCELLED));
    const { promise, resolve, reject } = Promise.withResolvers<Answer>();
    const task: Task = { job, onStage, succeed: resolve, fail: reject, attempts: 0 };
    const cancel = () => this.#cancel(task);
    signal?.addEventListener('abort', cancel, { once: true });
    this.#waiting.push(task);
    this.#next();
    return promise.finally(() => signal?.removeEventListener('abort', cancel));
  }

  #next(): void {
    if (this.#running || this.#isDisposed) return;
    const task = this.#waiting.shift();
    if (!task) {
      if (this.#process) this.#idle.arm();
      return;
    }
    this.#idle.clear();
    this.#running = task;
    task.attempts += 1;
    try {
      this.#process ??= this.#start();
      this.#process.send(task.job);
      this.#stall.arm();
    } catch (error) {
      this.#finish(task, () => task.fail(error));
    }
  }

  #start(): WorkerProcess {
    const { fork, modulePath } = this.#options;
    const started = fork(modulePath, [], { [WORKER_VARIABLE]: '1' });
    started.onStderr(text => this.#log(`: ${text.trim().slice(0, COMPLAINT_CHARS)}`));
    started.onMessage(value => {
      const message = workerMessageSchema.safeParse(value);
      if (started === this.#process && message.success) this.#hear(message.data);
    });
    started.onExit(code => {
      if (started === this.#process) this.#ended(code);
    });
    return started;
  }

  #hear(message: WorkerMessage): void {
    if (message.type === 'log') {
      this.#log(`: ${message.line}`);
      return;
    }
    const task = this.#running;
    if (task?.job.id !== message.id) return;
    if (message.type === 'progress') {
      this.#stall.arm();
      task.onStage?.(message.stage, message.fraction);
    } else if (message.type === 'failed') {
      this.#finish(task, () => task.fail(new Error(message.error)));
    } else {
      this.#finish(task, () => task.succeed(message));
    }
  }

  #ended(code: number | null): void {
    this.#process = undefined;
    this.#idle.clear();
    const task = this.#running;
    if (!task) return;
    this.#log(` died (${code}) on attempt ${task.attempts}`);
    if (task.attempts < ATTEMPTS) {
      this.#finish(task, () => this.#waiting.unshift(task));
    } else {
      const crashed: TranscriptionError = 'worker-crashed';
      this.#finish(task, () => task.fail(new Error(crashed)));
    }
  }

  #cancel(task: Task): void {
    const place = this.#waiting.indexOf(task);
    if (place >= 0) {
      this.#waiting.splice(place, 1);
      task.fail(new Error(WORKER_CANCELLED));
    } else if (task === this.#running) {
      this.#log(': job cancelled; stopping its worker');
      this.#endProcess();
      this.#finish(task, () => task.fail(new Error(WORKER_CANCELLED)));
    }
  }

  /** Nothing runs any more when `end` tells how the task went. */
  #finish(task: Task, end: () => void): void {
    if (this.#running === task) this.#running = undefined;
    this.#stall.clear();
    end();
    this.#next();
  }

  /** Whatever it still says is heard by nobody. */
  #endProcess(): void {
    this.#idle.clear();
    this.#stall.clear();
    const ending = this.#process;
    this.#process = undefined;
    ending?.kill();
  }

  #log(text: string): void {
    this.#options.log(`transcription worker${text}`);
  }
}

function unexpected(): never {
  throw new Error('worker-protocol');
}
