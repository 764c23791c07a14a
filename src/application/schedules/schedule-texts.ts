/** How the screens say when a task runs. */
import type { ScheduleSpec } from '../../domain/schedules/scheduled.ts';
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { UiLanguage } from '../texts/catalogue.ts';
import { uiLocale } from '../texts/language-forms.ts';
import type { TextKey, Translator } from '../texts/translator.ts';

const DAY_MS = 86_400_000;
const A_SUNDAY = Date.UTC(2026, 0, 4);
const WEEKDAY_TEXTS = [
  'scheduled.weekday.0',
  'scheduled.weekday.1',
  'scheduled.weekday.2',
  'scheduled.weekday.3',
  'scheduled.weekday.4',
  'scheduled.weekday.5',
  'scheduled.weekday.6',
] as const satisfies readonly TextKey[];

/** "Every week, Monday, 09:00" */
export function describeSchedule(t: Translator, schedule: ScheduleSpec, timeZone?: string): string {
  const kind = t(`scheduled.schedule.${schedule.kind}`);
  switch (schedule.kind) {
    case 'manual':
      return kind;
    case 'once':
      return `${kind}, ${formatRunTime(schedule.at, t.language, timeZone)}`;
    case 'interval':
      return t('scheduled.everyMinutes', { n: schedule.minutes });
    case 'weekly':
      return `${kind}, ${weekdayName(t, schedule.weekday)}, ${schedule.time}`;
    default:
      return `${kind}, ${schedule.time}`;
  }
}

export function nextRunText(
  t: Translator,
  task: Pick<ScheduledTask, 'enabled' | 'nextRunAt' | 'schedule'>,
  now: number,
  timeZone?: string,
): string {
  const { enabled, nextRunAt, schedule } = task;
  if (!scheduleCanFire(task, now)) return t('scheduled.nextRun.once');
  if (!enabled) return t('scheduled.nextRun.paused');
  if (nextRunAt !== null) return formatRunTime(nextRunAt, t.language, timeZone);
  return t(schedule.kind === 'once' ? 'scheduled.nextRun.once' : 'scheduled.nextRun.manual');
}

/** False for a single run that lies behind. */
export function scheduleCanFire(
  { schedule, nextRunAt }: Pick<ScheduledTask, 'schedule' | 'nextRunAt'>,
  now: number,
): boolean {
  return schedule.kind !== 'once' || nextRunAt !== null || schedule.at > now;
}

/** "Mar 28, 2027, 2:30 AM"; in this window's own time where it doesn't know the server's zone. */
export function formatRunTime(at: number, language: UiLanguage, timeZone?: string): string {
  const style = { dateStyle: 'medium', timeStyle: 'short' } as const;
  const date = new Date(at);
  try {
    return date.toLocaleString(uiLocale(language), { ...style, ...(timeZone && { timeZone }) });
  } catch {
    return date.toLocaleString(uiLocale(language), style);
  }
}

/** "Sun, March 28, 02:30 AM": it comes soon enough to leave out the year. */
export function formatFirstRun(at: number, language: UiLanguage): string {
  return new Date(at).toLocaleString(uiLocale(language), {
    weekday: 'short',
    day: 'numeric',
    month: 'long',
    hour: '2-digit',
    minute: '2-digit',
  });
}

export function weekdayName(t: Translator, weekday: number): string {
  return t(WEEKDAY_TEXTS[weekday] ?? 'common.unavailableText');
}

export function weekdayShortName(weekday: number, language: UiLanguage): string {
  return new Date(A_SUNDAY + weekday * DAY_MS).toLocaleDateString(uiLocale(language), {
    weekday: 'short',
    timeZone: 'UTC',
  });
}
