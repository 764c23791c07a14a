import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { createChromiumShell } from '../shell/chromium/chromium-shell.ts';
import { desktopPlatform } from './desktop-platform.ts';
import { developmentSwitches } from './development-switches.ts';
import { activeProfileDir, writeProfiles } from './services/profiles.ts';
import { AppWindows } from './windows.ts';

const OWNER = 'a'.repeat(24);
const NEXT = 'b'.repeat(24);

test('another account’s profile opens with the next start, which waits for the page', async () => {
  using folder = disposableFolder();
  writeProfiles(folder.path, { active: OWNER, legacyOwner: OWNER });
  const shell = createChromiumShell({
    applicationName: 'Platform Test',
    packaged: false,
    windowScripts: '',
  });
  shell.moveData(folder.path);
  shell.relaunchAfterExit = vi.fn();
  const answered = Promise.withResolvers<void>();
  const quit = vi.fn();
  const platform = desktopPlatform({
    shell,
    windows: new AppWindows({
      shell,
      switches: developmentSwitches({}, false),
      entry: { devUrl: null, file: '' },
      bridgeFile: '',
      stateFile: '',
      onLoadFailure() {},
      onFocused() {},
      onLastClosed() {},
    }),
    quit,
    callingWindow: () => undefined,
    awaitProfileReply: () => answered.promise,
  });
  expect(platform.path('userData')).toBe(folder.path);

  platform.switchProfile?.(NEXT);
  expect(shell.relaunchAfterExit).toHaveBeenCalled();
  expect(activeProfileDir(folder.path)).toBe(join(folder.path, 'profiles', NEXT));
  expect(platform.path('userData')).toBe(folder.path);
  expect(quit).not.toHaveBeenCalled();
  answered.resolve();
  await expect.poll(() => quit).toHaveBeenCalled();
});
