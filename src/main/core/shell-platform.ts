import type { PortEvent } from '../../shared/ipc.ts';

/**
 * The one way in which the services of the main process reach the operating system, the desktop
 * shell and the windows. The same core runs wherever another host supplies this object.
 */
export interface ShellPlatform {
  readonly os: 'linux' | 'darwin' | 'win32';
  /** The id of the window whose call is running; nothing outside a call or when it has gone. */
  caller?(): string | undefined;
  readonly packaged: boolean;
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
  openExternal(url: string): Promise<void>;
  /** Sends an event to every window. */
  emit(event: PortEvent): void;
  /** Whether any window has the focus. */
  focused(): boolean;
  showWindow(): void;
}
