/** The checks of scheduled tasks, which run while nobody watches. */
import { isScheduleSpec, type ScheduleSpec } from '../../../domain/schedules/scheduled.ts';
import {
  SCHEDULED_NAME_MAX,
  SCHEDULED_PROMPT_MAX,
  type ScheduledTaskInput,
} from '../../../domain/schedules/scheduled-tasks.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { fail, filledText, folderId, isRecord } from './ipc-validate.ts';
import { taskSettings } from './task-settings.ts';

const SCHEDULED_FIELDS = {
  settings: (value: unknown, strictLimits: boolean): TaskSettings => {
    const settings = taskSettings(value, strictLimits);
    return settings.isolation === 'none'
      ? fail('a scheduled task cannot run without isolation')
      : settings;
  },
  name: (value: unknown): string => filledText(value, 'name', SCHEDULED_NAME_MAX),
  prompt: (value: unknown): string => filledText(value, 'prompt', SCHEDULED_PROMPT_MAX),
  schedule: (value: unknown): ScheduleSpec => (isScheduleSpec(value) ? value : fail('schedule')),
  enabled: (value: unknown): boolean => value === undefined || value === true,
};

export function scheduledTaskId(value: unknown): string {
  return folderId(value, 'taskId');
}

export function scheduledTaskInput(value: unknown, strictLimits: boolean): ScheduledTaskInput {
  if (!isRecord(value)) return fail('scheduled task');
  return {
    settings: SCHEDULED_FIELDS.settings(value.settings, strictLimits),
    name: SCHEDULED_FIELDS.name(value.name),
    prompt: SCHEDULED_FIELDS.prompt(value.prompt),
    schedule: SCHEDULED_FIELDS.schedule(value.schedule),
    enabled: SCHEDULED_FIELDS.enabled(value.enabled),
  };
}

/** A field that is undefined changes nothing: it must not switch on a task that is off. */
export function scheduledTaskPatch(
  value: unknown,
  strictLimits: boolean,
): Partial<ScheduledTaskInput> {
  if (!isRecord(value)) return fail('scheduled task patch');
  const { settings, name, prompt, schedule, enabled } = value;
  const patch = {
    ...(settings !== undefined && { settings: SCHEDULED_FIELDS.settings(settings, strictLimits) }),
    ...(name !== undefined && { name: SCHEDULED_FIELDS.name(name) }),
    ...(prompt !== undefined && { prompt: SCHEDULED_FIELDS.prompt(prompt) }),
    ...(schedule !== undefined && { schedule: SCHEDULED_FIELDS.schedule(schedule) }),
    ...(enabled !== undefined && { enabled: SCHEDULED_FIELDS.enabled(enabled) }),
  };
  return Object.keys(patch).length > 0 ? patch : fail('empty patch');
}
