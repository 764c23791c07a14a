import type { ScheduledTask } from '../../../src/domain/schedules/scheduled-tasks.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';

/** One that only runs by hand, with nothing in it but what a test is about. */
export function scheduledTask(id: string, fields: Partial<ScheduledTask> = {}): ScheduledTask {
  return {
    id,
    name: id,
    prompt: id,
    settings: { ...DEFAULT_TASK_SETTINGS, isolation: 'process' },
    schedule: { kind: 'manual' },
    enabled: true,
    createdAt: 0,
    updatedAt: 0,
    nextRunAt: null,
    lastRuns: [],
    ...fields,
  };
}
