/** When something runs by itself: on this computer or on a server. */
import { isIntegerWithin, isRecord } from '../../shared/unknown-values.ts';

/** In minutes. */
export const SCHEDULE_INTERVAL_MIN = 10;
export const SCHEDULE_INTERVAL_MAX = 7 * 24 * 60;
/** The last millisecond of the year 9999. */
const SCHEDULE_ONCE_MAX_AT = Date.UTC(10_000, 0) - 1;
/** Sunday is the first day. */
export const SCHEDULE_WEEKDAY_MIN = 0;
export const SCHEDULE_WEEKDAY_MAX = 6;

const SCHEDULE_TIME = /^(?:[01]\d|2[0-3]):[0-5]\d$/;

/** Times of day are "HH:MM" on the clock of this computer. */
export type ScheduleSpec =
  | { readonly kind: 'manual' }
  | { readonly kind: 'once'; readonly at: number }
  | { readonly kind: 'interval'; readonly minutes: number }
  | { readonly kind: 'daily' | 'weekdays'; readonly time: string }
  | { readonly kind: 'weekly'; readonly weekday: number; readonly time: string };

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

/** Whether both run at the same times. What else a stored schedule holds doesn't count. */
export function sameSchedule(one: ScheduleSpec, other: ScheduleSpec): boolean {
  switch (one.kind) {
    case 'manual':
      return other.kind === 'manual';
    case 'once':
      return other.kind === 'once' && one.at === other.at;
    case 'interval':
      return other.kind === 'interval' && one.minutes === other.minutes;
    case 'daily':
    case 'weekdays':
      return one.kind === other.kind && one.time === other.time;
    case 'weekly':
      return other.kind === 'weekly' && one.weekday === other.weekday && one.time === other.time;
  }
}

export function assertFutureSchedule(schedule: ScheduleSpec, now: number): void {
  if (schedule.kind === 'once' && schedule.at <= now) throw new Error('schedule-once-in-past');
}

/** Since midnight; null for a schedule that names no time of day. */
export function scheduleMinutesOfDay(schedule: ScheduleSpec): number | null {
  if (!('time' in schedule)) return null;
  const [hours = 0, minutes = 0] = schedule.time.split(':').map(Number);
  return hours * 60 + minutes;
}
