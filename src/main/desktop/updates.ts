/** How this installation learns of newer versions, and how it is replaced by one. */
import { join } from 'node:path';
import { FEED_BASES, UPDATE_KEY } from '../../shared/build-settings.ts';
import { type UpdateOptions, UpdateService } from '../services/updates/update-service.ts';
import { applicationFolder, launcher, version } from './application-build.ts';
import { HIDDEN_ARG } from './launch-at-login.ts';

export interface UpdatesHost {
  readonly os: 'linux' | 'darwin' | 'win32';
  readonly packaged: boolean;
  readonly dataFolder: string;
  readonly quit: () => void;
  /** Whether the application ends only to start again at once: no time to replace its files. */
  readonly restarts: () => boolean;
}

export function createUpdates(options: UpdateOptions, host: UpdatesHost): UpdateService {
  const { os, packaged, dataFolder, quit, restarts } = host;
  const folder = join(dataFolder, 'updates');
  // The session may be ending, or the computer: a package must not be cut off half-way.
  let isTold = false;
  if (packaged) {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.once(signal, () => {
        isTold = true;
      });
    }
  }
  return new UpdateService(options, {
    os,
    packaged,
    version,
    arch: process.arch,
    resourcesPath: applicationFolder,
    feedBases: FEED_BASES,
    now: Date.now,
    async packageOwner() {
      const { packageOwner } = await import('../services/updates/package-owner.ts');
      return packageOwner(process.execPath);
    },
    async createUpdater(kind) {
      const { PackageUpdater } = await import('../services/updates/package-updater.ts');
      const { installAfterQuit } = await import('../services/updates/install-after-quit.ts');
      return new PackageUpdater({
        version,
        arch: process.arch,
        kind,
        key: UPDATE_KEY,
        folder,
        quit,
        installAfterQuit(file, offered, restart) {
          if (!restart && (isTold || restarts())) return;
          const words = process.argv.slice(2).filter(word => word !== HIDDEN_ARG);
          installAfterQuit({
            installer: join(applicationFolder, 'install-update'),
            file,
            offered,
            logFile: join(folder, 'install.log'),
            afterwards: restart ? [launcher, ...words] : [],
          });
        },
      });
    },
  });
}
