/** The check of the task settings with which new tasks begin. */

import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../../domain/tasks/task-settings.ts';
import { equal } from '../../../../shared/unknown-values.ts';
import { isRecord } from '../ipc-validate.ts';
import { taskSettings } from '../task-settings.ts';

/**
 * Two stored fields that today's rules refuse can be mended one after the other: the one that
 * stays as it is counts as valid.
 */
export function defaultTask(value: unknown, stored?: TaskSettings): TaskSettings {
  try {
    return taskSettings(value);
  } catch (refusal) {
    if (!isRecord(value) || !stored) throw refusal;
    const unchanged = Object.entries(stored).filter(([key, field]) => equal(value[key], field));
    const defaults: Readonly<Record<string, unknown>> = { ...DEFAULT_TASK_SETTINGS };
    const valid = Object.fromEntries(unchanged.map(([key]) => [key, defaults[key]]));
    return { ...taskSettings({ ...value, ...valid }), ...Object.fromEntries(unchanged) };
  }
}
