import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';

/** The tools that a task can switch off, by the names that cards and services have for them. */
export type TaskTool = 'computer' | 'browser' | 'servers' | 'terminal';

/** Preview servers and terminals are on unless they are switched off. */
export function isTaskToolEnabled({ tools }: TaskSettings, tool: TaskTool): boolean {
  if (tool === 'computer') return tools.computerUse;
  return tools[tool] !== false;
}
