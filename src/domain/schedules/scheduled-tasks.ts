/** The tasks of this computer that start by themselves, each run in a new chat. */
import type { TaskSettings } from '../tasks/task-settings.ts';
import type { ScheduleSpec } from './scheduled.ts';

export const SCHEDULED_TASKS_MAX = 32;
export const SCHEDULED_NAME_MAX = 200;
export const SCHEDULED_PROMPT_MAX = 20_000;
/** The runs that a task remembers. */
export const SCHEDULED_RUNS_MAX = 5;

/** What the user decides about a scheduled task. */
export interface ScheduledTaskInput {
  /** Also the title of each run's chat. */
  readonly name: string;
  /** The first message of each run's chat. */
  readonly prompt: string;
  readonly settings: TaskSettings;
  readonly schedule: ScheduleSpec;
  /** False: paused. */
  readonly enabled: boolean;
}

/** Times are milliseconds since the epoch. */
export interface ScheduledTask extends ScheduledTaskInput {
  /** 12 hexadecimal digits. */
  readonly id: string;
  readonly createdAt: number;
  /** The last change of what was decided; runs don't count. */
  readonly updatedAt: number;
  /** Null: no further run is planned. */
  readonly nextRunAt: number | null;
  /** The newest first. */
  readonly lastRuns: readonly ScheduledRun[];
  /** Since when a due run has been waiting for other tasks to end. */
  readonly busySince?: number;
  /** Only told, never stored. With an owner the task doesn't run here any more, whatever comes. */
  readonly remoteOwner?: RemoteOwner;
}

/** The server to which a task of this computer was handed over. */
export interface RemoteOwner {
  readonly connectionId: string;
  /** The job that runs there in place of the task; null while none was seen. */
  readonly jobId: string | null;
  /** "unknown": nobody has confirmed yet how the hand-over went. "revoked": the job was removed. */
  readonly phase: 'pending' | 'server' | 'unknown' | 'revoked';
}

export interface ScheduledRun {
  /** When its chat was started, or the attempt given up. */
  readonly at: number;
  readonly chatId: string | null;
  /** Done: the agent took the task; how it went stands in the chat. */
  readonly status: 'done' | 'error' | 'skipped';
  readonly error?: string;
}

/** What windows are told of the scheduled tasks. */
export type ScheduledEvent =
  | { readonly type: 'reset'; readonly tasks: readonly ScheduledTask[] }
  | { readonly type: 'updated'; readonly task: ScheduledTask }
  | { readonly type: 'removed'; readonly id: string };

/** The settings with which a task may run while nobody watches: never without isolation. */
export function unattendedSettings(settings: TaskSettings): TaskSettings {
  return settings.isolation === 'none' ? { ...settings, isolation: 'process' } : settings;
}
