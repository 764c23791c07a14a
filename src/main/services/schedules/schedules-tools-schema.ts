/** What agents may say to the tools for scheduled tasks. */
import { z } from 'zod';
import {
  isScheduleTime,
  SCHEDULE_INTERVAL_MAX,
  SCHEDULE_INTERVAL_MIN,
  SCHEDULE_WEEKDAY_MAX,
  SCHEDULE_WEEKDAY_MIN,
} from '../../../domain/schedules/scheduled.ts';
import {
  SCHEDULED_NAME_MAX,
  SCHEDULED_PROMPT_MAX,
} from '../../../domain/schedules/scheduled-tasks.ts';

const id = z.string().regex(/^[0-9a-f]{12}$/, 'a task id from schedules_list');
const time = z.string().refine(isScheduleTime, 'a local time HH:MM');
const name = z.string().trim().min(1).max(SCHEDULED_NAME_MAX);
const prompt = z.string().trim().min(1).max(SCHEDULED_PROMPT_MAX);

const schedule = z
  .discriminatedUnion('kind', [
    z.object({ kind: z.literal('manual') }),
    z.object({
      kind: z.literal('once'),
      at: z
        .string()
        .regex(/^\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)?$/)
        .describe(
          'Future ISO date and time, e.g. 2030-05-20T14:30. Without an offset it uses this computer’s time zone. Use an offset or Z for an explicitly zoned time.',
        ),
    }),
    z.object({
      kind: z.literal('interval'),
      minutes: z.int().min(SCHEDULE_INTERVAL_MIN).max(SCHEDULE_INTERVAL_MAX),
    }),
    z.object({ kind: z.literal('daily'), time }),
    z.object({ kind: z.literal('weekdays'), time }),
    z.object({
      kind: z.literal('weekly'),
      weekday: z
        .int()
        .min(SCHEDULE_WEEKDAY_MIN)
        .max(SCHEDULE_WEEKDAY_MAX)
        .describe('0 = Sunday … 6 = Saturday.'),
      time,
    }),
  ])
  .describe(
    `When it runs: once (one future date and time); manual (only on request); interval (every N minutes, ${SCHEDULE_INTERVAL_MIN}–${SCHEDULE_INTERVAL_MAX}); daily, weekdays (Monday–Friday) or weekly (one weekday) at local HH:MM.`,
  );

export type ScheduleArgument = z.infer<typeof schedule>;

export const SCHEDULES_SCHEMAS = {
  known: { id },
  create: {
    name: name.describe(
      "A short title, shown in «Запланированные» and as the title of every run's chat.",
    ),
    prompt: prompt.describe(
      'What the agent does on every run, as a full self-contained request: each run starts a new chat that knows nothing of this one.',
    ),
    schedule,
    enabled: z.boolean().optional().describe('false: create it paused (default true).'),
  },
  update: {
    id,
    name: name.optional(),
    prompt: prompt.optional(),
    schedule: schedule.optional(),
    enabled: z.boolean().optional().describe('false pauses the task, true resumes it.'),
  },
};
