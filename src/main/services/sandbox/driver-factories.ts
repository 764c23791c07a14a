/** Which driver serves which isolation level on which system. */
import { join } from 'node:path';
import type { Isolation } from '../../../domain/tasks/task-settings.ts';
import { HostDriver } from './host-driver.ts';
import { SeatbeltDriver } from './macos/seatbelt-driver.ts';
import type { SandboxDriver } from './sandbox-driver.ts';

/** Making one touches nothing: the driver is built only when its level is asked for. */
export interface DriverFactory {
  readonly level: Isolation;
  /** The systems on which the driver runs. */
  readonly platform: readonly NodeJS.Platform[];
  create(): SandboxDriver;
}

export interface DriverFolders {
  /** The profile's folder. */
  readonly userDataDir: string;
}

/** Of the levels that are the same thing on every system that has them. */
export function defaultDriverFactories({ userDataDir }: DriverFolders): readonly DriverFactory[] {
  return [
    {
      level: 'none',
      platform: ['win32', 'darwin', 'linux'],
      create: () => new HostDriver(join(userDataDir, 'work')),
    },
  ];
}

/** What the process sandboxes show to their guests besides the granted folders. */
export interface ProcessSandboxOptions extends DriverFolders {
  readonly log: (line: string) => void;
  /** The application's own folders with what agents and their engine run. */
  readonly toolFolders: () => readonly string[];
}

/** Of the level "process", which every system brings about in its own way. */
export function platformDriverFactories(options: ProcessSandboxOptions): readonly DriverFactory[] {
  return [{ level: 'process', platform: ['darwin'], create: () => new SeatbeltDriver(options) }];
}
