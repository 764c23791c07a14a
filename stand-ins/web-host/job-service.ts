/** Stands in for the service that transcribes calls where no computer of the user's does. */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { listenOnLoopback } from '../router/loopback-server.ts';

const JOBS = '/v1/transcription/jobs';

interface Job {
  readonly id: string;
  readonly key: string;
  readonly bytes: number;
  polls: number;
}

export interface JobService extends AsyncDisposable {
  readonly url: string;
  /** The keys of all uploads, in their order. */
  readonly uploads: readonly string[];
  /** The ids of jobs that were taken back. */
  readonly removed: readonly string[];
  /** Answers the next requests with these statuses. */
  answerNext(...statuses: readonly number[]): void;
  /** So many jobs are forgotten when they are first asked for. */
  loseJobs(count: number): void;
  /** Jobs run from now on, and never get on. */
  standStill(): void;
}

/** Each job is done when it is asked for the third time. */
export async function startJobService(): Promise<JobService> {
  const server = await listenOnLoopback({});
  const jobs = new Map<string, Job>();
  const uploads: string[] = [];
  const removed: string[] = [];
  const statuses: number[] = [];
  let losses = 0;
  let isStill = false;
  server.answerWith((request, response) => void answer(request, response));
  return {
    url: server.url,
    uploads,
    removed,
    answerNext: (...next) => void statuses.push(...next),
    loseJobs(count) {
      losses = count;
    },
    standStill() {
      isStill = true;
    },
    [Symbol.asyncDispose]: () => server[Symbol.asyncDispose](),
  };

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    let bytes = 0;
    for await (const chunk of request) bytes += chunk.length;
    const send = (status: number, body: unknown = {}) =>
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
    const trouble = statuses.shift();
    if (trouble !== undefined) return void send(trouble);
    if (!request.headers.authorization?.startsWith('Bearer ')) return void send(401);
    const { pathname, searchParams } = new URL(request.url ?? '/', server.url);
    if (request.method === 'POST' && pathname === JOBS) {
      const key = String(request.headers['idempotency-key']);
      const job = { id: randomUUID(), key, bytes, polls: 0 };
      jobs.set(job.id, job);
      uploads.push(key);
      return void send(201, { id: job.id });
    }
    if (pathname === JOBS) {
      const found = jobs.values().find(({ key }) => key === searchParams.get('key'));
      return void (found ? send(200, { id: found.id, status: 'running' }) : send(404));
    }
    const job = jobs.get(pathname.slice(JOBS.length + 1));
    if (!job) return void send(404);
    if (request.method === 'DELETE') {
      jobs.delete(job.id);
      removed.push(job.id);
      return void send(200);
    }
    if (losses > 0) {
      losses--;
      jobs.delete(job.id);
      return void send(404);
    }
    send(200, stateOf(job));
  }

  function stateOf(job: Job) {
    if (isStill) return { status: 'running', stage: 'recognize', progress: 0.5 };
    if (job.polls++ < 2) return { status: 'running', stage: 'recognize', progress: job.polls / 3 };
    const text = `${job.bytes === 4 ? 'Four' : job.bytes} bytes were heard.`;
    const segments = [{ id: 'seg-1', speaker: 'me', start: 0, end: 1, text, words: [] }];
    return { status: 'done', result: { segments, language: 'en', durationSec: 1 } };
  }
}
