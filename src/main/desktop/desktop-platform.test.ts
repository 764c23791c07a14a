import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { disposableFolder } from '../../../test/support/disposable-folder.ts';
import { createChromiumShell } from '../../shell/chromium/chromium-shell.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { developmentSwitches } from '../development-switches.ts';
import { activeProfileDir, writeProfiles } from '../services/account/profiles.ts';
import { AppWindows } from '../windows/windows.ts';
import { desktopPlatform } from './desktop-platform.ts';

const OWNER = 'a'.repeat(24);
const NEXT = 'b'.repeat(24);

/** On a shell that does nothing yet. */
function platformIn(folder: string, changes: Partial<Parameters<typeof desktopPlatform>[0]> = {}) {
  const shell = createChromiumShell({
    applicationName: 'Platform Test',
    packaged: false,
    windowScripts: '',
  });
  shell.moveData(folder);
  shell.relaunchAfterExit = vi.fn();
  const windows = new AppWindows({
    shell,
    switches: developmentSwitches({}, false),
    entry: { devUrl: null, file: '' },
    bridgeFile: '',
    stateFile: '',
    onLoadFailure() {},
    onFocused() {},
    onClosed() {},
    onLastClosed() {},
    language: () => 'en',
    closesToTray: () => false,
    trayAppears: async () => false,
  });
  const platform = desktopPlatform({
    shell,
    windows,
    quit: vi.fn(),
    callingWindow: () => undefined,
    webTabs: () => expect.fail('no window has any'),
    awaitProfileReply: async () => {},
    ...changes,
  });
  return { shell, platform };
}

test('another account’s profile opens with the next start, which waits for the page', async () => {
  using folder = disposableFolder();
  writeProfiles(folder.path, { active: OWNER, legacyOwner: OWNER });
  const answered = Promise.withResolvers<void>();
  const quit = vi.fn();
  const { shell, platform } = platformIn(folder.path, {
    quit,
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

test('a dialog stands before the window that asked for it, and never before another', async () => {
  using folder = disposableFolder();
  const caller = { closed: false } as ShellWindow;
  const { shell, platform } = platformIn(folder.path, { callingWindow: () => caller });
  shell.saveDialog = vi.fn(async () => '/chosen');
  const options = { defaultPath: 'report.txt' };
  expect(await platform.saveDialog(options)).toBe('/chosen');
  expect(shell.saveDialog).toHaveBeenCalledExactlyOnceWith(options, caller);

  Object.assign(caller, { closed: true });
  await expect(platform.saveDialog(options)).rejects.toMatchObject({ code: 'window-closed' });
  expect(shell.saveDialog).toHaveBeenCalledOnce();
});

test('copied files are one list of addresses', async () => {
  using folder = disposableFolder();
  const { shell, platform } = platformIn(folder.path);
  shell.writeClipboard = vi.fn();
  await platform.copyFiles?.(['/a b.txt', '/c#.txt']);
  expect(shell.writeClipboard).toHaveBeenCalledExactlyOnceWith(
    'text/uri-list',
    'file:///a%20b.txt\r\nfile:///c%23.txt',
  );
});
