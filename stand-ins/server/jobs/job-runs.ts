/** The runs of jobs: each is a session of a real engine, in which the agent gets the job's prompt. */
import { setTimeout as pause } from 'node:timers/promises';
import { z } from 'zod';
import type { RemoteJobRun, ServerJob } from '../../../src/domain/servers/server-jobs.ts';
import { messageOf } from '../../../src/shared/unknown-values.ts';
import type { KeptState } from '../../kept-state.ts';

const LOOK_MS = 250;

/** Calls an engine; with a body it changes something. */
type AskRun = (path: string, body?: object) => Promise<unknown>;

/** Where the engine of a run works. */
export interface RunPlace {
  /** Ready to work. */
  open(
    job: ServerJob,
    runId: string,
  ): Promise<{ readonly environmentId: string | null; readonly ask: AskRun }>;
}

const sessionSchema = z.object({ id: z.string() });
const statusesSchema = z.record(z.string(), z.object({ type: z.string() }));
const asksSchema = z.array(z.object({ sessionID: z.string() }));

export class JobRuns implements Disposable {
  readonly #kept: KeptState<{ runs: RemoteJobRun[] }>;
  readonly #place: RunPlace;
  readonly #ended: (jobId: string) => void;
  readonly #end = new AbortController();

  constructor(
    kept: KeptState<{ runs: RemoteJobRun[] }>,
    place: RunPlace,
    ended: (jobId: string) => void,
  ) {
    this.#kept = kept;
    this.#place = place;
    this.#ended = ended;
  }

  [Symbol.dispose](): void {
    this.#end.abort();
  }

  start(job: ServerJob, id: string, dueAt: number): void {
    const { directory } = job;
    this.#kept.value.runs.push({
      id,
      jobId: job.id,
      environmentId: null,
      sessionId: null,
      state: 'queued',
      dueAt,
      completedAt: null,
      error: null,
      ...(directory !== undefined && { directory }),
    });
    this.#kept.save();
    this.#work(job, id).then(
      () => this.#finish(job, id, { state: 'done' }),
      error => this.#finish(job, id, { state: 'error', error: messageOf(error) }),
    );
  }

  async #work(job: ServerJob, id: string): Promise<void> {
    this.#change(id, { state: 'allocating' });
    const { environmentId, ask } = await this.#place.open(job, id);
    this.#change(id, { state: 'creating-session', environmentId });
    const action = job.approvalMode === 'auto' ? 'allow' : 'ask';
    const permission = [{ permission: '*', pattern: '*', action }];
    const session = await ask('/session', { title: `Verdal schedule ${id}`, permission });
    const { id: sessionId } = sessionSchema.parse(session);
    const { model, prompt: text, variant } = job;
    await ask(`/session/${sessionId}/prompt_async`, {
      model,
      ...(variant && { variant }),
      parts: [{ type: 'text', text }],
    });
    this.#change(id, { state: 'running', sessionId });
    // The engine takes a moment before it says that it works.
    let hasBegun = false;
    for (;;) {
      await pause(LOOK_MS, undefined, { signal: this.#end.signal });
      const statuses = statusesSchema.parse(await ask('/session/status'));
      const isWorking = (statuses[sessionId]?.type ?? 'idle') !== 'idle';
      if (!isWorking && hasBegun) return;
      hasBegun ||= isWorking || (await hasAnswer(ask, sessionId));
      const asks = await Promise.all([ask('/permission'), ask('/question')]);
      const isAwaiting = asks.some(all =>
        asksSchema.parse(all).some(({ sessionID }) => sessionID === sessionId),
      );
      this.#change(id, { state: isAwaiting ? 'awaiting' : 'running' });
    }
  }

  #finish(job: ServerJob, id: string, outcome: Partial<RemoteJobRun>): void {
    if (this.#end.signal.aborted) return;
    this.#change(id, { ...outcome, completedAt: Date.now() });
    this.#ended(job.id);
  }

  #change(id: string, change: Partial<RemoteJobRun>): void {
    const { value } = this.#kept;
    value.runs = value.runs.map(run => (run.id === id ? { ...run, ...change } : run));
    this.#kept.save();
  }
}

async function hasAnswer(ask: AskRun, sessionId: string): Promise<boolean> {
  const messages = await ask(`/session/${sessionId}/message`);
  return Array.isArray(messages) && messages.length > 1;
}
