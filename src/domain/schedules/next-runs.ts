/** When a schedule runs next. Times of day are those of this computer's clock and time zone. */
import { type ScheduleSpec, scheduleMinutesOfDay } from './scheduled.ts';
import type { ScheduledTask } from './scheduled-tasks.ts';

const MINUTE_MS = 60_000;
const DAYS_A_WEEK = 7;

/** One bit for each day of the week, the lowest for Sunday. */
const EVERY_DAY = 0b1111111;
const MONDAY_TO_FRIDAY = 0b0111110;

/** Later than `from`; null: it never runs by itself again. */
export function nextRunAfter(schedule: ScheduleSpec, from: number): number | null {
  switch (schedule.kind) {
    case 'manual':
      return null;
    case 'once':
      return schedule.at > from ? schedule.at : null;
    case 'interval':
      return from + schedule.minutes * MINUTE_MS;
    default:
      return nextAt(from, scheduleMinutesOfDay(schedule) ?? 0, daysOf(schedule));
  }
}

function daysOf(schedule: ScheduleSpec): number {
  if (schedule.kind === 'weekly') return 1 << schedule.weekday;
  return schedule.kind === 'weekdays' ? MONDAY_TO_FRIDAY : EVERY_DAY;
}

/**
 * Where the clock jumps forward over the time, it comes later by the jump, maybe only on the next
 * day: so yesterday's may still lie ahead. Where it comes twice, the first counts.
 */
function nextAt(from: number, minutesOfDay: number, days: number): number {
  const start = new Date(from);
  const [year, month, today] = [start.getFullYear(), start.getMonth(), start.getDate()];
  for (let date = today - 1; date <= today + DAYS_A_WEEK; date++) {
    const weekday = new Date(Date.UTC(year, month, date)).getUTCDay();
    if ((days & (1 << weekday)) === 0) continue;
    const at = new Date(year, month, date, 0, minutesOfDay).getTime();
    if (at > from) return at;
  }
  throw new Error('no day of the week is chosen');
}

/** The task with its next run, counted from `now`. */
export function reschedule(task: ScheduledTask, now: number): ScheduledTask {
  return { ...task, nextRunAt: task.enabled ? nextRunAfter(task.schedule, now) : null };
}
