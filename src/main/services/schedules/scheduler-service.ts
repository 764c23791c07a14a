/** The tasks of this computer that start by themselves, each run in a new chat. */
import { randomBytes } from 'node:crypto';
import { isBusy, isSameOrInside } from '../../../domain/chats/chat-rules.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { nextRunAfter, reschedule } from '../../../domain/schedules/next-runs.ts';
import { assertFutureSchedule, sameSchedule } from '../../../domain/schedules/scheduled.ts';
import {
  SCHEDULED_TASKS_MAX,
  type ScheduledTask,
  type ScheduledTaskInput,
} from '../../../domain/schedules/scheduled-tasks.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { equal, messageOf } from '../../../shared/unknown-values.ts';
import { redactSecrets } from '../log/secrets.ts';
import type { Store } from '../store/store.ts';
import { ScheduledRuns, type ScheduledRunsOptions } from './scheduled-runs.ts';
import { ServerOwners } from './server-owners.ts';

const CHECK_MS = 30_000;

export interface SchedulerOptions extends Omit<ScheduledRunsOptions, 'store' | 'now'> {
  readonly store: Pick<
    Store,
    | 'listScheduled'
    | 'getScheduled'
    | 'dueScheduledIds'
    | 'putScheduled'
    | 'removeScheduled'
    | 'getChat'
    | 'getSetting'
    | 'setSetting'
    | 'atomic'
  >;
  /** The settings with only what the user granted, and the skills as they are now. */
  readonly prepareSettings: (settings: TaskSettings) => Promise<TaskSettings>;
  readonly now?: () => number;
}

export class SchedulerService {
  readonly #options: SchedulerOptions;
  readonly #now: () => number;
  readonly #runs: ScheduledRuns;
  readonly #owners: ServerOwners;
  #timer: NodeJS.Timeout | undefined;

  constructor(options: SchedulerOptions) {
    this.#owners = new ServerOwners(options.store);
    const emit: SchedulerOptions['emit'] = event =>
      options.emit(event.type === 'updated' ? { ...event, task: this.#owned(event.task) } : event);
    this.#options = { ...options, emit };
    this.#now = options.now ?? Date.now;
    this.#runs = new ScheduledRuns({ ...options, emit, now: this.#now });
  }

  /** The times are compared with the clock again and again: it may be set, and the computer sleep. */
  start(): void {
    if (this.#timer) return;
    this.#timer = setInterval(() => void this.#check(), CHECK_MS);
    void this.#check();
  }

  stop(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  /** Those last changed first. */
  list(): readonly ScheduledTask[] {
    return this.#options.store.listScheduled().map(task => this.#shown(task));
  }

  get(taskId: string): ScheduledTask | null {
    const task = this.#options.store.getScheduled(taskId);
    return task && this.#shown(task);
  }

  async create(input: ScheduledTaskInput): Promise<ScheduledTask> {
    const { store, log } = this.#options;
    assertLocal(input.settings);
    this.#assertRoom();
    const settings = await this.#options.prepareSettings(input.settings);
    const now = this.#now();
    assertFutureSchedule(input.schedule, now);
    this.#assertRoom();
    const task: ScheduledTask = {
      ...input,
      settings,
      id: randomBytes(6).toString('hex'),
      createdAt: now,
      updatedAt: now,
      nextRunAt: input.enabled ? nextRunAfter(input.schedule, now) : null,
      lastRuns: [],
    };
    store.putScheduled(task);
    this.#options.emit({ type: 'updated', task });
    log(`scheduled: added «${task.name}» (${task.schedule.kind})`);
    return task;
  }

  async update(taskId: string, patch: Partial<ScheduledTaskInput>): Promise<ScheduledTask> {
    this.#known(taskId);
    if (patch.settings) assertLocal(patch.settings);
    const settings = patch.settings && (await this.#options.prepareSettings(patch.settings));
    // It may have changed meanwhile.
    const task = this.#known(taskId);
    const now = this.#now();
    const changed = { ...task, ...patch, ...(settings && { settings }), updatedAt: now };
    const hasNewTimes = !sameSchedule(changed.schedule, task.schedule);
    if (hasNewTimes || (changed.enabled && !task.enabled)) {
      assertFutureSchedule(changed.schedule, now);
    }
    if (!hasNewTimes && changed.enabled === task.enabled) return this.#save(changed);
    const { busySince: _, ...fresh } = changed;
    return this.#save(reschedule(fresh, now));
  }

  /** The chats of its runs stay. */
  remove(taskId: string): void {
    const { store, emit, log } = this.#options;
    const task = store.getScheduled(taskId);
    if (!task) return;
    store.removeScheduled(taskId);
    emit({ type: 'removed', id: taskId });
    log(`scheduled: removed «${task.name}»`);
  }

  /** Ends once the agent has taken the task. */
  async runNow(taskId: string): Promise<void> {
    this.#assertOwn(taskId);
    const task = this.#options.store.getScheduled(taskId);
    if (!task) throw new Error('scheduled-task-not-found');
    if (this.#runs.isStarting(taskId)) throw new Error('agent-busy-retry-later');
    if (!this.#options.canRun()) throw new Error('scheduled-sign-in-required');
    await this.#runs.startNow(task);
  }

  /**
   * From now on the task never runs here, for a server is about to take it over. The same hand-over may
   * claim it again. `onceAt`: when the server is to run it, if only once.
   */
  claimRemoteHandoff(taskId: string, handoffId: string, onceAt?: number): void {
    const { store, emit } = this.#options;
    if (!/^[a-zA-Z0-9_-]{1,64}$/.test(handoffId)) throw new VerdalError('invalid-schedule-handoff');
    const owner = this.#owners.handoffOf(taskId);
    if (owner !== undefined && owner !== handoffId) {
      throw new VerdalError('scheduled-task-already-handed-off');
    }
    const task = store.getScheduled(taskId);
    if (!task && owner === handoffId) return;
    if (!task || executionTargetOf(task.settings).kind !== 'local') {
      throw new VerdalError('local-scheduled-task-required');
    }
    const { schedule, enabled, nextRunAt, lastRuns } = task;
    const hasFired = schedule.kind === 'once' && enabled && nextRunAt === null;
    if (owner === undefined && hasFired && schedule.at === onceAt) {
      throw new VerdalError('schedule-once-already-triggered');
    }
    const isAtWork = lastRuns.some(({ chatId }) => {
      const chat = chatId === null ? null : store.getChat(chatId);
      return chat !== null && isBusy(chat.status);
    });
    if (isAtWork || this.#runs.isStarting(taskId)) {
      throw new VerdalError('scheduled-task-handoff-requires-idle');
    }
    const { busySince: _, ...idle } = task;
    const claimed = { ...idle, enabled: false, nextRunAt: null, updatedAt: this.#now() };
    store.atomic(() => {
      if (owner === undefined) this.#owners.add(taskId, handoffId);
      store.putScheduled(claimed);
    });
    emit({ type: 'updated', task: claimed });
  }

  /** The hand-over of the task has come further. */
  ownerChanged(taskId: string): void {
    const task = this.get(taskId);
    if (task) this.#options.emit({ type: 'updated', task });
  }

  /** The user took the folder back from all agents. */
  async folderRevoked(folder: string): Promise<void> {
    const has = ({ id, settings }: ScheduledTask) =>
      this.#owners.handoffOf(id) === undefined &&
      settings.folders.some(({ path }) => isSameOrInside(path, folder));
    for (const { id } of this.#options.store.listScheduled().filter(has)) {
      await this.#withdraw(id, folder);
    }
  }

  async #withdraw(taskId: string, folder: string): Promise<void> {
    const { store, prepareSettings, log } = this.#options;
    let before = store.getScheduled(taskId);
    while (before) {
      const settings = await prepareSettings(before.settings);
      const task = store.getScheduled(taskId);
      if (task && equal(task.settings, before.settings)) {
        this.#save({ ...task, settings, updatedAt: this.#now() });
        return log(`scheduled: «${task.name}» lost the folder ${folder}`);
      }
      before = task;
    }
  }

  async #check(): Promise<void> {
    const { store, log } = this.#options;
    try {
      for (const taskId of store.dueScheduledIds(this.#now())) {
        if (!this.#timer) return;
        await this.#runs.startDue(taskId);
      }
    } catch (error) {
      log(`scheduled: tick failed: ${redactSecrets(messageOf(error))}`);
    }
  }

  #shown(task: ScheduledTask): ScheduledTask {
    return this.#owned(this.#runs.shown(task));
  }

  #owned(task: ScheduledTask): ScheduledTask {
    const remoteOwner = this.#owners.ownerOf(task.id);
    return remoteOwner ? { ...task, remoteOwner } : task;
  }

  #assertOwn(taskId: string): void {
    if (this.#owners.handoffOf(taskId) === undefined) return;
    throw new VerdalError('scheduled-task-owned-by-server');
  }

  #known(taskId: string): ScheduledTask {
    this.#assertOwn(taskId);
    const task = this.#options.store.getScheduled(taskId);
    if (!task) throw new Error('unknown scheduled task');
    assertLocal(task.settings);
    return task;
  }

  #assertRoom(): void {
    if (this.#options.store.listScheduled().length >= SCHEDULED_TASKS_MAX) {
      throw new Error('scheduled-tasks-limit-reached');
    }
  }

  #save(task: ScheduledTask): ScheduledTask {
    this.#options.store.putScheduled(task);
    const shown = this.#shown(task);
    this.#options.emit({ type: 'updated', task: shown });
    return shown;
  }
}

/** No server's tasks are planned here. */
function assertLocal(settings: TaskSettings): void {
  if (executionTargetOf(settings).kind !== 'local') {
    throw new Error('remote-scheduler-adapter-required');
  }
}
