/** Which driver serves which isolation level on which system. */
import { join } from 'node:path';
import type { Isolation } from '../../../domain/tasks/task-settings.ts';
import { HostDriver } from './host-driver.ts';
import { BwrapDriver } from './linux/bwrap-driver.ts';
import { LowIntegrityDriver } from './low-integrity/low-integrity-driver.ts';
import { SeatbeltDriver } from './macos/seatbelt-driver.ts';
import type { SandboxDriver } from './sandbox-driver.ts';
import { WindowsFolders } from './wsl/windows-folders.ts';
import { WslDriver, type WslDriverOptions } from './wsl/wsl-driver.ts';

/** Debian's LibreOffice has its registry here, and ends without it. */
const LIBREOFFICE_SETTINGS = '/etc/libreoffice';

/** Making one touches nothing: the driver is built only when its level is asked for. */
export interface DriverFactory {
  readonly level: Isolation;
  /** The systems on which the driver runs. */
  readonly platform: readonly NodeJS.Platform[];
  create(): SandboxDriver;
}

interface DriverFolders {
  /** The profile's folder. */
  readonly userDataDir: string;
}

export interface MachineOptions
  extends DriverFolders,
    Pick<WslDriverOptions, 'installDir' | 'scripts' | 'rootfs' | 'imageVersion' | 'log'> {
  readonly distro: string;
}

export interface ProcessSandboxOptions extends DriverFolders {
  /** Shared by the profiles of this computer. */
  readonly machineDir: string;
  /** Parts of the application that its agents run. */
  readonly toolDirs: readonly string[];
  /** Where the program lies that searches in files; null where there is none. */
  readonly ripgrepDir: string | null;
  readonly log: (line: string) => void;
}

/** Of the levels that are the same thing on every system that has them. */
export function defaultDriverFactories({
  userDataDir,
  ...machine
}: MachineOptions): readonly DriverFactory[] {
  const workdir = join(userDataDir, 'work');
  return [
    {
      level: 'vm',
      platform: ['win32'],
      create: () =>
        new WslDriver({
          ...machine,
          workdir,
          folders: new WindowsFolders({ dataDir: userDataDir }),
        }),
    },
    {
      level: 'none',
      platform: ['win32', 'darwin', 'linux'],
      create: () => new HostDriver(workdir),
    },
  ];
}

/** Of the level "process", which every system brings about in its own way. */
export function platformDriverFactories({
  userDataDir,
  machineDir,
  toolDirs,
  ripgrepDir,
  log,
}: ProcessSandboxOptions): readonly DriverFactory[] {
  const workRoot = join(userDataDir, 'work');
  return [
    {
      level: 'process',
      platform: ['darwin'],
      create: () =>
        new SeatbeltDriver({
          userDataDir,
          workRoot,
          toolPaths: ['/Applications/LibreOffice.app', ...toolDirs],
        }),
    },
    {
      level: 'process',
      platform: ['linux'],
      create: () =>
        new BwrapDriver({
          userDataDir,
          toolDirs: [LIBREOFFICE_SETTINGS, ...toolDirs],
          log,
        }),
    },
    {
      level: 'process',
      platform: ['win32'],
      create: () => new LowIntegrityDriver({ userDataDir, machineDir, workRoot, ripgrepDir, log }),
    },
  ];
}
