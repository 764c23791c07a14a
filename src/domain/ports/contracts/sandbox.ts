import type { AttachmentRef } from '../../../shared/attachments.ts';
import type { HostPermissions, SandboxState } from '../../sandbox/sandbox-state.ts';
import type { Isolation } from '../../tasks/task-settings.ts';

export interface SandboxContract {
  state(): SandboxState;
  hostPermissions(): HostPermissions;
  /** What keeps this computer from giving a task each level; null for those that it can give. */
  isolationLevels(): Readonly<Record<Isolation, string | null>>;
  /** Ends and builds anew what agents work in; the state tells how that went. */
  recreate(): void;
  /** Checks the agent engine's program, and has the engine make its own files anew. */
  reinstallHarness(): void;
  restart(): void;
  /** Whether the virtual machine may reach this computer's services now. */
  fixFirewall(): boolean;
  /** Grants the folder that the user picks; null when there is none or it can't be granted. */
  pickFolder(): string | null;
  pickFiles(imagesOnly?: boolean): readonly AttachmentRef[];
  pickFilesBatch(imagesOnly?: boolean): PickedFiles;
  /** Lets the named operation start one task without isolation. */
  confirmHostAccess(operation?: string): boolean;
}

export interface PickedFiles {
  readonly attachments: readonly AttachmentRef[];
  /** How many the user picked. */
  readonly total: number;
}
