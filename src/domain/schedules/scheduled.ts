/** When a scheduled task runs, and what the user says of it. */
import { isIntegerWithin, isRecord } from '../../shared/unknown-values.ts';
import type { ScheduledTask } from '../chats/chat-records.ts';
import type { TaskSettings } from '../tasks/task-settings.ts';

/** In minutes. */
export const SCHEDULE_INTERVAL_MIN = 10;
export const SCHEDULE_INTERVAL_MAX = 7 * 24 * 60;
/** The last millisecond of the year 9999. */
export const SCHEDULE_ONCE_MAX_AT = Date.UTC(10_000, 0) - 1;
/** Sunday is the first day. */
export const SCHEDULE_WEEKDAY_MIN = 0;
export const SCHEDULE_WEEKDAY_MAX = 6;
export const SCHEDULED_NAME_MAX = 200;
export const SCHEDULED_PROMPT_MAX = 20_000;

const SCHEDULE_TIME = /^(?:[01]\d|2[0-3]):[0-5]\d$/;

/** Times of day are "HH:MM" on the clock of this computer. */
export type ScheduleSpec =
  | { readonly kind: 'manual' }
  | { readonly kind: 'once'; readonly at: number }
  | { readonly kind: 'interval'; readonly minutes: number }
  | { readonly kind: 'daily' | 'weekdays'; readonly time: string }
  | { readonly kind: 'weekly'; readonly weekday: number; readonly time: string };

/** What the user decides about a scheduled task. */
export interface ScheduledTaskInput {
  readonly name: string;
  readonly prompt: string;
  readonly settings: TaskSettings;
  readonly schedule: ScheduleSpec;
  readonly enabled: boolean;
}

/** What windows are told of the scheduled tasks. */
export type ScheduledEvent =
  | { readonly type: 'reset'; readonly tasks: readonly ScheduledTask[] }
  | { readonly type: 'updated'; readonly task: ScheduledTask }
  | { readonly type: 'removed'; readonly id: string };

export function isScheduleSpec(value: unknown): value is ScheduleSpec {
  if (!isRecord(value)) return false;
  switch (value.kind) {
    case 'manual':
      return true;
    case 'once':
      return isIntegerWithin(value.at, 1, SCHEDULE_ONCE_MAX_AT);
    case 'interval':
      return isIntegerWithin(value.minutes, SCHEDULE_INTERVAL_MIN, SCHEDULE_INTERVAL_MAX);
    case 'daily':
    case 'weekdays':
      return isScheduleTime(value.time);
    case 'weekly':
      return (
        isIntegerWithin(value.weekday, SCHEDULE_WEEKDAY_MIN, SCHEDULE_WEEKDAY_MAX) &&
        isScheduleTime(value.time)
      );
    default:
      return false;
  }
}

export function isScheduleTime(value: unknown): value is string {
  return typeof value === 'string' && SCHEDULE_TIME.test(value);
}
