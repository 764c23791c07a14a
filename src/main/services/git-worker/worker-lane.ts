import { Worker } from 'node:worker_threads';
import type { z } from 'zod';
import { answeredId, type RequestFrame, responseFrame } from './frames.ts';

export interface LaneCall<Result> {
  readonly op: string;
  readonly args: readonly unknown[];
  readonly result: z.ZodType<Result>;
  /** In milliseconds; without one the work is never cut off half-way. */
  readonly deadline?: number | undefined;
}

interface PendingCall {
  readonly answer: (frame: unknown) => void;
  readonly fail: (error: unknown) => void;
}

/**
 * One worker thread and the calls that wait for it. It starts with the first call, and again with
 * the next one after it died; what was pending on the dead thread has failed.
 */
export class WorkerLane {
  readonly #program: URL;
  readonly #timeoutError: string;
  readonly #pending = new Map<number, PendingCall>();
  #worker: Worker | undefined;
  /** Goes on over restarts: no late answer can pass for another call's. */
  #lastId = 0;

  constructor(program: URL, timeoutError = 'search-replace-timeout') {
    this.#program = program;
    this.#timeoutError = timeoutError;
  }

  call<Result>({ op, args, result, deadline }: LaneCall<Result>): Promise<Result> {
    this.#worker ??= this.#start();
    this.#lastId += 1;
    const id = this.#lastId;
    const { promise, resolve, reject } = Promise.withResolvers<Result>();
    const timer = deadline ? setTimeout(() => this.#timeOut(), deadline).unref() : undefined;
    this.#pending.set(id, {
      answer(frame) {
        clearTimeout(timer);
        try {
          resolve(resultOf(frame, result));
        } catch (error) {
          reject(error);
        }
      },
      fail(error) {
        clearTimeout(timer);
        reject(error);
      },
    });
    try {
      this.#worker.postMessage({ id, op, args } satisfies RequestFrame);
    } catch (error) {
      this.#take(id)?.fail(error);
    }
    return promise;
  }

  /** Fails every pending call, and ends the thread at once, whatever it is doing. */
  async stop(error: Error): Promise<void> {
    await this.#drop(error)?.terminate();
  }

  #start(): Worker {
    const worker = new Worker(this.#program);
    worker.on('message', frame => {
      const answered = answeredId.safeParse(frame);
      if (worker === this.#worker && answered.success) this.#take(answered.data.id)?.answer(frame);
    });
    worker.on('error', error => {
      if (worker === this.#worker) this.#drop(error);
    });
    worker.on('exit', code => {
      if (worker === this.#worker) this.#drop(new Error(`git-worker-exited-${code}`));
    });
    // Only now: a listener for messages keeps the process alive again.
    worker.unref();
    return worker;
  }

  #timeOut(): void {
    this.#drop(new Error(this.#timeoutError))?.terminate();
  }

  #take(id: number): PendingCall | undefined {
    const call = this.#pending.get(id);
    this.#pending.delete(id);
    return call;
  }

  #drop(error: unknown): Worker | undefined {
    const worker = this.#worker;
    this.#worker = undefined;
    const calls = [...this.#pending.values()];
    this.#pending.clear();
    for (const call of calls) call.fail(error);
    return worker;
  }
}

function resultOf<Result>(frame: unknown, schema: z.ZodType<Result>): Result {
  const response = responseFrame.safeParse(frame);
  if (!response.success) throw invalidResponse(response.error);
  if (!response.data.ok) {
    const { name, message, code } = response.data.error;
    throw Object.assign(new Error(message), { name }, code !== undefined && { code });
  }
  const result = schema.safeParse(response.data.result);
  if (!result.success) throw invalidResponse(result.error);
  return result.data;
}

function invalidResponse(cause: Error): Error {
  return new Error('git-worker-invalid-response', { cause });
}
