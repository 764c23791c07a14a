/** What other services of the application ask leave for on behalf of an agent, and what they get. */
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';

export interface ApprovalResult {
  readonly decision: 'allow' | 'deny';
  /** The user's note, or why there was a denial without the user. */
  readonly note?: string;
  /** Only where the asking service remembers an answer for the chat itself. */
  readonly scope?: 'once' | 'chat';
  /** The chat that is to hold the desktop. */
  readonly holder?: string;
}

/** A step on the user's desktop. */
export interface HostAction {
  /** The name of the desktop tool. */
  readonly kind: string;
  readonly summary: string;
  readonly detail: string;
  readonly args: unknown;
  readonly app?: string;
  /** What an answer for the whole chat opens. */
  readonly grant?: string;
  /** The others are in Russian. */
  readonly inEnglish?: { readonly summary: string; readonly grant: string };
}

/** What the agent's browser knows of the task for which it does one call. */
export interface BrowserTask {
  readonly chatId: string;
  /** Read anew at every access. */
  readonly settings: TaskSettings;
  readonly proxy: { readonly port: number; readonly token: string } | null;
  /** Throws once the call may no longer act. */
  assertCurrent(): void;
  /** Throws unless the action is allowed. */
  approve(summary: string, detail: string, action?: 'click' | 'type' | 'key'): Promise<void>;
  /** The real path of a file of the task. */
  resolveFile(file: string): Promise<string>;
}

/** A change of the scheduled tasks. */
export interface ScheduleCard {
  readonly action: 'create' | 'update' | 'remove' | 'run';
  readonly name: string;
}

/** The start of a preview server. */
export interface PreviewServerCard {
  readonly line: string;
  /** In the guest. */
  readonly cwd: string;
  readonly name: string;
  readonly port: number;
  readonly env?: Readonly<Record<string, string>>;
  readonly readyPath?: string;
  readonly extraPorts?: readonly number[];
}
