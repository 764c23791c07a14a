/** The one gate through which the settings of a task enter the main process. */
import type { SubagentPolicy, TaskSettings } from '../../domain/task-settings.ts';

export function taskSettings(_value: unknown): TaskSettings {
  throw new Error('not written yet');
}

/** Refuses the lists that `taskSettings` would cut. */
export function enforceTaskSettingsLimits(_value: unknown): void {
  throw new Error('not written yet');
}

export function expectListWithinLimit(_value: unknown, _limit: number, _field: string): void {
  throw new Error('not written yet');
}

export function subagentPolicy(_value: unknown): SubagentPolicy {
  throw new Error('not written yet');
}
