import type { ShellPlatform } from '../../src/main/core/shell-platform.ts';
import { createUpdates } from '../../src/main/desktop/updates.ts';
import { spawnPseudoTerminal } from '../../src/shell/system/pseudo-terminal.ts';
import { forkWorker } from '../../src/shell/system/worker-process.ts';
import { testVault } from './sign-in-device.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** A desktop on which nothing shows, with one new folder for all of its data. */
export function testPlatform(changes: Partial<ShellPlatform> = {}) {
  const folder = temporaryFolder();
  const platform: ShellPlatform = {
    os: 'linux',
    packaged: false,
    localExecution: true,
    version: '1.2.3',
    appPath: folder,
    resourcesPath: folder,
    path: () => folder,
    relaunch() {},
    setTheme() {},
    launchAtLogin() {},
    secrets: { ...testVault(), plaintext: async () => false },
    notifications: { isSupported: () => false, create: noNotification },
    messageBox: async () => 0,
    openDialog: async () => [],
    saveDialog: async () => null,
    openPath: async () => '',
    async showItemInFolder() {},
    async openExternal() {},
    emit() {},
    focused: () => false,
    showWindow() {},
    updates: options =>
      createUpdates(options, {
        os: 'linux',
        packaged: false,
        dataFolder: folder,
        quit() {},
        restarts: () => false,
      }),
    permissionApis: {
      isTrustedAccessibilityClient: async () => false,
      getMediaAccessStatus: async () => 'not-determined',
      async requestScreenCapture() {},
    },
    ownProcesses: async () => [process.pid],
    onPower: () => () => {},
    blockSuspension: () => () => {},
    spawnPty: spawnPseudoTerminal,
    forkWorker,
  };
  return {
    folder,
    platform: Object.defineProperties(platform, Object.getOwnPropertyDescriptors(changes)),
  };
}

export function noNotification(): never {
  throw new Error('this desktop shows no notifications');
}
