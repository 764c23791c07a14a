/** The checks that several port families share before a call reaches a service. */
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';

export interface Gates {
  /** The work itself, or a refusal where the core does not act on its own computer. */
  localOnly<Args extends unknown[], Result>(
    run: (...args: Args) => Promise<Result>,
  ): (...args: Args) => Promise<Result>;

  /** Refuses a task of this computer whose project now lives on a server: "project-home-is-remote". */
  fenceLocalTask(task: TaskSettings, folder?: string | null): Promise<TaskSettings>;
  fenceLocalChat(chatId: string): Promise<void>;

  /**
   * The task with only the folders that the user granted. `loud` refuses the others, for folders
   * that the user has just chosen; those of stored tasks are dropped.
   */
  grantedFolders(task: TaskSettings, loud: boolean): Promise<TaskSettings>;

  /** The user lets the caller start one task without isolation: `operation`, or any. */
  confirmHostAccess(operation?: string): Promise<true>;
  /** `next`, unless it gives up isolation and nobody confirmed it. `current` is null for a new chat. */
  gateIsolation(next: TaskSettings, current: TaskSettings | null, operation?: string): TaskSettings;
  /** What a save of the settings may store as the default task. */
  defaultTaskFromSave(task: TaskSettings, hostSelection?: string): Promise<TaskSettings>;

  /** The id, once it is known to name a stored chat. */
  knownChat(value: unknown): string;
  /** Null when the user chose none. */
  pickFolder(): Promise<string | null>;
  /** Settles when the user has read why the folder that they picked cannot be granted. */
  refusedFolder(reason: string): Promise<void>;

  /** The system's failure text, or an empty one when the file or folder was opened. */
  openPath(target: string): Promise<string>;
  showItem(target: string): Promise<void>;

  /** Whether the application is shutting down. */
  closing(): boolean;
}
