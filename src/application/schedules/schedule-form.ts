/** What the editor of a scheduled task holds while the user fills it in, and what it still lacks. */

import {
  localScheduleDateTime,
  parseLocalScheduleDateTime,
} from '../../domain/schedules/schedule-times.ts';
import { isScheduleSpec, type ScheduleSpec } from '../../domain/schedules/scheduled.ts';
import type { RemoteJobBudget } from '../../domain/servers/server-jobs.ts';
import type { TextKey } from '../texts/translator.ts';
import {
  SERVER_PROBLEM_TEXTS,
  type ServerProblemCode,
  type ServerReadiness,
  serverProblem,
} from './server-problems.ts';

/** As they are offered. */
export const SCHEDULE_KIND_ORDER = [
  'once',
  'daily',
  'weekdays',
  'weekly',
  'interval',
  'manual',
] as const satisfies readonly ScheduleSpec['kind'][];
export const WEEKDAY_ORDER = [1, 2, 3, 4, 5, 6, 0] as const;

/** Every field keeps its value while another kind of schedule is looked at. */
export interface ScheduleFields {
  readonly kind: ScheduleSpec['kind'];
  /** NaN while nothing is filled in. */
  readonly minutes: number;
  readonly time: string;
  readonly weekday: number;
  /** On this computer's clock. */
  readonly dateTime: string;
}

const DEFAULT_SCHEDULE_FIELDS: ScheduleFields = {
  kind: 'daily',
  minutes: 60,
  time: '09:00',
  weekday: 1,
  dateTime: '',
};

export function scheduleFieldsOf(stored: ScheduleSpec | undefined): ScheduleFields {
  if (stored?.kind !== 'once') return { ...DEFAULT_SCHEDULE_FIELDS, ...stored };
  const dateTime = localScheduleDateTime(stored.at);
  return { ...DEFAULT_SCHEDULE_FIELDS, kind: 'once', dateTime };
}

/**
 * May be no valid schedule. A single run whose moment wasn't changed stays the stored one: its time
 * may have passed, and may come twice on the clock.
 */
export function scheduleFromFields(
  { kind, minutes, time, weekday, dateTime }: ScheduleFields,
  stored: ScheduleSpec | undefined,
): ScheduleSpec {
  switch (kind) {
    case 'manual':
      return { kind };
    case 'once':
      return stored?.kind === 'once' && dateTime === localScheduleDateTime(stored.at)
        ? stored
        : { kind, at: parseLocalScheduleDateTime(dateTime) };
    case 'interval':
      return { kind, minutes };
    case 'weekly':
      return { kind, weekday, time };
    default:
      return { kind, time };
  }
}

export interface ScheduleForm {
  readonly name: string;
  readonly prompt: string;
  readonly schedule: ScheduleSpec;
  /** Null while nothing is known of the model. */
  readonly modelUsable: boolean | null;
  /** Nobody has been chosen yet who could run the task. */
  readonly isUnplaced: boolean;
  /** Absent for a task that runs on the computer. */
  readonly server?: ServerReadiness | undefined;
  /** Null while it is missing; absent where a task needs none. */
  readonly cloudBudget?: RemoteJobBudget | null | undefined;
}

export type ScheduleProblemCode =
  'name' | 'prompt' | 'schedule' | 'model' | 'noPlace' | ServerProblemCode | 'budget';

/** What the user is told; the fields of the schedule say themselves what is wrong with them. */
export const SCHEDULE_PROBLEM_TEXTS = {
  name: 'scheduled.problem.name',
  prompt: 'scheduled.problem.prompt',
  schedule: null,
  model: 'composer.blocked.model',
  noPlace: 'web.noServer',
  ...SERVER_PROBLEM_TEXTS,
  budget: 'scheduled.problem.budget',
} as const satisfies Readonly<Record<ScheduleProblemCode, TextKey | null>>;

/** The first thing for which the task can't be saved yet. */
export function scheduleProblem(form: ScheduleForm): ScheduleProblemCode | null {
  if (form.name.trim() === '') return 'name';
  if (form.prompt.trim() === '') return 'prompt';
  if (!isScheduleSpec(form.schedule)) return 'schedule';
  if (form.modelUsable === false) return 'model';
  if (form.isUnplaced) return 'noPlace';
  const lacking = form.server ? serverProblem(form.server) : null;
  return lacking ?? (form.cloudBudget === null ? 'budget' : null);
}
