import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Preferences } from '../../domain/settings/settings-document.ts';
import { Emitter } from '../../shared/emitter.ts';
import type { DesktopShell, ShellTray } from '../../shell/shell.ts';
import type { AppWindows } from '../windows/windows.ts';
import { DesktopMenus } from './desktop-menus.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('windows in a tray that goes for good come back, and stay there while it only restarts', async () => {
  const shown = new Emitter<boolean>();
  const tray = {
    isShown: true,
    shown,
    setTooltip() {},
    setMenu() {},
    destroy: () => become(false),
  };
  const become = (isShown: boolean) => {
    tray.isShown = isShown;
    shown.emit(isShown);
  };
  const openTray = (): ShellTray => tray;
  const showHidden = vi.fn();
  const menus = new DesktopMenus({
    shell: { os: 'linux', packaged: true, setMenu() {}, openTray } as unknown as DesktopShell,
    windows: () => ({ showHidden }) as unknown as AppWindows,
    trayIcons: '/icons',
    quit() {},
  });
  const preferences = new Emitter<Preferences>();
  const wanted = { closeToTray: true, language: 'en' } as Preferences;
  menus.follow({
    preferences: () => wanted,
    onPreferences: listener => preferences.subscribe(listener),
    onActivity: () => () => {},
  });

  become(false);
  become(true);
  await vi.runAllTimersAsync();
  expect(showHidden).not.toHaveBeenCalled();
  become(false);
  await vi.runAllTimersAsync();
  expect(showHidden).toHaveBeenCalledTimes(1);
  become(true);
  preferences.emit({ ...wanted, closeToTray: false });
  await vi.advanceTimersByTimeAsync(0);
  expect(showHidden).toHaveBeenCalledTimes(2);
});
