import type { ChatHistory } from '../chats/chat-history.ts';
import type { DraftStore } from '../chats/draft-store.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import type { TaskSettingsChange } from '../tasks/settings-change.ts';
import type { AppStore } from './app-store.ts';
import type { WindowSettings } from './default-settings.ts';
import type { OptimisticRunner } from './optimistic-runner.ts';
import type { Toasts } from './toasts.ts';
import type { UiState } from './ui-state.ts';

export interface DraftModelOptions {
  /** A new task begins: what the user picked for the one before no longer binds. */
  readonly fresh?: boolean;
  /** The default model that the user has just replaced. */
  readonly previousDefault?: string;
}

/** The system's own way to open what does not belong into the window. */
export interface AppShell {
  /** Answers whether the address was opened. */
  openExternal(url: string): Promise<boolean>;
}

/**
 * What every feature controller is built with. The functions find their target when they are
 * called, so that controllers may reach each other whatever the order in which they were built.
 */
export interface ControllerDeps {
  readonly store: AppStore;
  readonly optimistic: OptimisticRunner;
  readonly ports: AppPorts;
  readonly shell: AppShell;
  readonly toasts: Toasts;
  readonly drafts: DraftStore;
  readonly history: ChatHistory;
  /** Whether the folders of the computer that is shown can be used. */
  readonly localPlace: boolean;
  patchUi(change: Partial<UiState>): void;
  patchSettings(change: Partial<WindowSettings>): void;
  /** Saves the settings now; fails when they could not be saved. */
  flushSettings(): Promise<void>;
  /** Without `chatId` for the task that is shown; null is the draft. */
  updateTaskSettings(change: TaskSettingsChange, chatId?: string | null): Promise<boolean>;
  ensureDraftModel(options?: DraftModelOptions): void;
  /** Gives a new task to a server where this computer can't run it. */
  ensureDraftPlace(): void;
  /** The main process moves projects to servers by itself. */
  reloadProjectHomes(): Promise<void>;
  selectChat(chatId: string | null): void;
  /** Shows the draft of a new task, in the project of that key or in none. */
  newChat(projectKey?: string): void;
  /** The check answers false once the user has gone elsewhere. */
  claimNavigation(): () => boolean;
}
