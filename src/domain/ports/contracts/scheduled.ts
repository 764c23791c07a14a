import type { ScheduledTask, ScheduledTaskInput } from '../../schedules/scheduled-tasks.ts';

export interface ScheduledContract {
  /** Those last changed first. */
  list(): readonly ScheduledTask[];
  create(task: ScheduledTaskInput): ScheduledTask;
  update(taskId: string, patch: Partial<ScheduledTaskInput>): ScheduledTask;
  /** The chats of its runs stay. */
  remove(taskId: string): void;
  /** Ends once the agent took the task. Its schedule keeps its place. */
  runNow(taskId: string): void;
}
