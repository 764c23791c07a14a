import type { CapturePermission } from '../../domain/calls/recording.ts';
import type { StreamEvent } from '../../domain/ports/port-events.ts';
import type { BrowsingShell, GuestPage } from '../../shell/guest-pages.ts';
import type {
  MessageBoxOptions,
  Notifications,
  OpenDialogOptions,
  PermissionApis,
  PowerEvent,
  SaveDialogOptions,
  Secrets,
  ShellWindow,
  StopKey,
  Theme,
} from '../../shell/shell.ts';
import type { SpawnPseudoTerminal } from '../../shell/system/pseudo-terminal.ts';
import type { ForkWorker } from '../../shell/system/worker-process.ts';
import type { UpdateOptions, UpdateService } from '../services/updates/update-service.ts';

/**
 * The one way in which the services of the main process reach the operating system, the desktop
 * shell and the windows. The same core runs wherever another host supplies this object.
 */
export interface ShellPlatform {
  readonly os: 'linux' | 'darwin' | 'win32';
  /** The id of the window whose call is running; nothing outside a call or when it has gone. */
  caller?(): string | undefined;
  readonly packaged: boolean;
  /** The language of the user's system as a BCP 47 tag; a server learns it from its user's browser. */
  readonly locale?: string | undefined;
  /** Whether the core may act on this computer. */
  readonly localExecution: boolean;
  readonly version: string;
  /** The folder of the application's code. */
  readonly appPath: string;
  readonly resourcesPath: string;
  /** "userData" is the profile's folder, "machineData" the one that all profiles share. */
  path(name: string): string;
  relaunch(): void;
  /** Another account signed in: restarts in its profile, once the page knows the sign-in's answer. */
  switchProfile?(profileId: string): void;
  /** What pages and windows are drawn in; "system" follows the operating system. */
  setTheme(theme: Theme): void;
  /** Starts the application when the user logs in, or no longer. Never fails: the log tells. */
  launchAtLogin(enabled: boolean): void;
  readonly secrets: Secrets;
  readonly notifications: Notifications;
  /**
   * Dialogs belong to the window whose call is running, else to the main window. They fail with
   * "window-closed" when the calling window has gone.
   */
  messageBox(options: MessageBoxOptions): Promise<number>;
  /** The chosen paths; none when the user cancelled. */
  openDialog(options: OpenDialogOptions): Promise<readonly string[]>;
  /** The chosen path; null when the user cancelled. */
  saveDialog(options: SaveDialogOptions): Promise<string | null>;
  openExternal(url: string): Promise<void>;
  /** Opens a file or folder with the program set for it; the system's failure text, or empty. */
  openPath(path: string): Promise<string>;
  /** Shows the item selected in the file manager. */
  showItemInFolder(path: string): Promise<void>;
  /** Puts the files themselves on the clipboard. Absent where there is none. */
  copyFiles?(paths: readonly string[]): Promise<void>;
  /** Moves the item to the system's trash. Absent where there is none. */
  trashItem?(path: string): Promise<void>;
  /** A small picture of an image file as a data address; null when the file is no image. */
  thumbnail?(file: string, height: number): Promise<string | null>;
  /** Where a frame finds a page of one of our schemes. Absent where it takes the address as it is. */
  frameAddress?(url: string): string;
  /** Pages of the web beside the application's own. Absent where no window could show them. */
  readonly web?: WebPages;
  /** Keeps this installation current. */
  updates(options: UpdateOptions): UpdateService;
  /** Told of every file that was saved where `saveDialog` said. */
  saved?(path: string): Promise<void>;
  /** Sends an event to every window. */
  emit(event: StreamEvent): void;
  /** Whether any window has the focus. */
  focused(): boolean;
  /** Brings the main window to the user, also from minimised or hidden; opens one if there is none. */
  showWindow(): void;
  readonly permissionApis: PermissionApis;
  /** Opens the system's own settings of what may be recorded. Absent where it has none. */
  openCapturePermissionSettings?(permission: CapturePermission): Promise<void>;
  /** Ends the agent's control of the desktop. Absent where nobody can hear it. */
  readonly desktopStopKey?: StopKey | undefined;
  /** All whose windows belong to this application. */
  ownProcesses(): Promise<readonly number[]>;
  /** Gives the function that ends the subscription. */
  onPower(event: PowerEvent, listener: () => void): () => void;
  /** Keeps the computer from falling asleep by itself until the given function is called. */
  blockSuspension(): () => void;
  /** Starts a program in a terminal of its own. */
  readonly spawnPty: SpawnPseudoTerminal;
  /** Runs one of our modules beside this process. */
  readonly forkWorker: ForkWorker;
}

interface WebPages {
  readonly guestPartition: BrowsingShell['guestPartition'];
  /** The one whose call is running, else the main window. Fails as dialogs do. */
  window(): ShellWindow | undefined;
  /** A page that the user has opened in that window. */
  tab(id: number): GuestPage | undefined;
}
