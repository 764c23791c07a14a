import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { TaskCommand } from '../../shared/agent-options-schema.ts';

/** What a saved command changes in the task's settings before its text is sent; null for nothing. */
export function commandSettingsPatch({
  agent,
  modelId,
}: TaskCommand): Pick<Partial<TaskSettings>, 'agent' | 'modelId'> | null {
  if (!agent && !modelId) return null;
  return { ...(agent && { agent }), ...(modelId && { modelId }) };
}
