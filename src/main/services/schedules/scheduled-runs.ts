/**
 * Starts the runs of scheduled tasks. What a run has used up of the schedule is stored together with
 * its chat: whenever the application ends, a run has either not begun or is on record.
 */
import { reschedule } from '../../../domain/schedules/next-runs.ts';
import { sameSchedule } from '../../../domain/schedules/scheduled.ts';
import {
  SCHEDULED_RUNS_MAX,
  type ScheduledEvent,
  type ScheduledRun,
  type ScheduledTask,
} from '../../../domain/schedules/scheduled-tasks.ts';
import { equal, messageOf } from '../../../shared/unknown-values.ts';
import { redactSecrets } from '../log/secrets.ts';
import type { Store } from '../store/store.ts';

const RETRY_MS = 2 * 60_000;
/** How long a due run waits for other tasks to end. */
const BUSY_MAX_MS = 30 * 60_000;

export interface ScheduledRunsOptions {
  readonly store: Pick<Store, 'getScheduled' | 'putScheduled'>;
  /** Whether somebody is signed in. */
  readonly canRun: () => boolean;
  /** Whether a run failed only because another task has the agents' environment. */
  readonly isBusy: (error: unknown) => boolean;
  /**
   * Ends once the agent has taken the task, and gives the chat. `claim` belongs to the transaction
   * that stores the chat: there is none when it fails.
   */
  readonly run: (task: ScheduledTask, claim: (chatId: string) => void) => Promise<string>;
  /** Whether the application ends, and the agents with it. */
  readonly closing: () => boolean;
  readonly emit: (event: ScheduledEvent) => void;
  readonly log: (text: string) => void;
  readonly now: () => number;
}

interface Start {
  /** As it was when the run began. */
  readonly task: ScheduledTask;
  readonly isManual: boolean;
  /** What the task has on record until the start has ended. */
  claimed?: ScheduledTask;
}

/** The task was changed, or removed, before its run had a chat. */
class TaskChanged extends Error {}

export class ScheduledRuns {
  readonly #options: ScheduledRunsOptions;
  readonly #starts = new Map<string, Start>();

  constructor(options: ScheduledRunsOptions) {
    this.#options = options;
  }

  isStarting(taskId: string): boolean {
    return this.#starts.has(taskId);
  }

  /** Without the run that is only on record in case the application ends now. */
  shown(task: ScheduledTask): ScheduledTask {
    const provisional = this.#starts.get(task.id)?.claimed?.lastRuns[0];
    if (!provisional) return task;
    return { ...task, lastRuns: task.lastRuns.filter(run => !equal(run, provisional)) };
  }

  /** Failures end on record. */
  async startDue(taskId: string): Promise<void> {
    const { store, canRun, now } = this.#options;
    const task = store.getScheduled(taskId);
    const isDue = task?.enabled && task.nextRunAt !== null && task.nextRunAt <= now();
    if (!isDue || this.isStarting(taskId)) return;
    const start: Start = { task, isManual: false };
    if (canRun()) await this.#start(start);
    else this.#postpone(start, 'signed out');
  }

  /** The schedule keeps its place. */
  startNow(task: ScheduledTask): Promise<void> {
    return this.#start({ task, isManual: true });
  }

  async #start(start: Start): Promise<void> {
    const { run, log, now } = this.#options;
    const { task, isManual } = start;
    this.#starts.set(task.id, start);
    try {
      log(`scheduled: running «${task.name}»${isManual ? ' (manual)' : ''}`);
      const begun = now();
      const outcome = await run(task, chatId => this.#claim(start, chatId)).then(
        chatId => ({ chatId }),
        (error: unknown) => ({ error }),
      );
      if ('error' in outcome) this.#failed(start, outcome.error, begun);
      else this.#settle(start, { at: now(), chatId: outcome.chatId, status: 'done' });
    } finally {
      this.#starts.delete(task.id);
    }
  }

  /** Passes on what somebody waits to hear. */
  #failed(start: Start, error: unknown, begun: number): void {
    const { isBusy, closing, log, now } = this.#options;
    const { task, isManual } = start;
    // What is stored by now is what the next start has to find.
    if (error instanceof TaskChanged || (closing() && !isManual)) return;
    const reason = redactSecrets(messageOf(error));
    const run = { at: now(), chatId: null, error: reason };
    const busySince = task.busySince ?? begun;
    if (isManual || !isBusy(error)) {
      log(`scheduled: «${task.name}» failed: ${reason}`);
      this.#settle(start, { ...run, status: 'error' });
      if (!isManual) return;
      throw new Error(isBusy(error) ? 'agent-busy-retry-later' : reason, { cause: error });
    }
    if (run.at - busySince < BUSY_MAX_MS) {
      this.#postpone(start, 'environment busy', busySince);
    } else {
      log(`scheduled: «${task.name}» skipped (environment busy too long)`);
      this.#settle(start, { ...run, status: 'skipped' });
    }
  }

  /** Nobody is told: this counts only if the start never ends. */
  #claim(start: Start, chatId: string): void {
    const { store, now } = this.#options;
    const stored = store.getScheduled(start.task.id);
    if (!start.isManual && !equal(stored, start.task)) throw new TaskChanged();
    if (!stored) return;
    const at = now();
    const interrupted = {
      at,
      chatId,
      status: 'error',
      error: 'scheduled-run-interrupted',
    } as const;
    const task = start.isManual ? stored : reschedule(withoutBusyMark(stored), at);
    start.claimed = { ...task, lastRuns: withRun(task.lastRuns, interrupted) };
    store.putScheduled(start.claimed);
  }

  #settle(start: Start, run: ScheduledRun): void {
    const stored = this.#options.store.getScheduled(start.task.id);
    if (!stored) return;
    const task = { ...stored, lastRuns: withRun(this.shown(stored).lastRuns, run) };
    const keepsSlot = start.isManual || !hasSlotOf(start, stored);
    this.#put(start, keepsSlot ? task : reschedule(withoutBusyMark(task), run.at));
  }

  #postpone(start: Start, reason: string, busySince?: number): void {
    const { store, log, now } = this.#options;
    const stored = store.getScheduled(start.task.id);
    if (!stored) return;
    const task = this.shown(stored);
    if (!task.enabled || !hasSlotOf(start, stored)) {
      this.#put(start, task);
      return;
    }
    const waiting = { ...withoutBusyMark(task), nextRunAt: now() + RETRY_MS };
    this.#put(start, busySince === undefined ? waiting : { ...waiting, busySince });
    log(`scheduled: «${task.name}» waits (${reason})`);
  }

  #put(start: Start, task: ScheduledTask): void {
    const { store, emit } = this.#options;
    store.putScheduled(task);
    delete start.claimed;
    emit({ type: 'updated', task });
  }
}

/** Whether nobody has given the task another time since. */
function hasSlotOf({ task, claimed }: Start, stored: ScheduledTask): boolean {
  const times = [task.nextRunAt, claimed?.nextRunAt];
  return sameSchedule(stored.schedule, task.schedule) && times.includes(stored.nextRunAt);
}

/** The last of two within one millisecond counts. */
function withRun(runs: readonly ScheduledRun[], run: ScheduledRun): readonly ScheduledRun[] {
  return [run, ...runs.filter(({ at }) => at !== run.at)].slice(0, SCHEDULED_RUNS_MAX);
}

function withoutBusyMark({ busySince: _, ...task }: ScheduledTask): ScheduledTask {
  return task;
}
