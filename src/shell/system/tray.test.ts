import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { TrayHost } from '../../../test/support/desktop/tray-host.ts';
import { MENU_LINE } from '../menu.ts';
import { DesktopBuses } from './desktop-buses.ts';
import { startPrivateBus } from './private-bus.ts';
import { LinuxTray } from './tray.ts';

test('an icon is there while the desktop has a tray, with its text and its menu', async () => {
  const { address, stop } = await startPrivateBus();
  onTestFinished(stop);
  const chosen: string[] = [];
  const command = (label: string) =>
    ({ kind: 'command', label, run: () => void chosen.push(label) }) as const;
  const tray = new LinuxTray(new DesktopBuses({ DBUS_SESSION_BUS_ADDRESS: address }), {
    name: 'tray-test',
    icon: join(import.meta.dirname, '../../../build/tray/tray.png'),
    tooltip: 'Idle',
    menu: [command('Show'), MENU_LINE, command('Quit')],
    onClick: () => chosen.push('click'),
  });
  onTestFinished(() => tray.destroy());
  expect(tray.isShown).toBe(false);

  const host = await TrayHost.start(address);
  await expect.poll(() => tray.isShown).toBe(true);
  expect(await host.tooltip()).toBe('Idle');
  expect(await host.menu()).toEqual(['Show', '—', 'Quit']);
  await host.choose('Quit');
  await host.click();
  await expect.poll(() => chosen).toEqual(['Quit', 'click']);

  tray.setTooltip('Busy');
  tray.setMenu([command('Показать')]);
  expect(await host.tooltip()).toBe('Busy');
  expect(await host.menu()).toEqual(['Показать']);

  host[Symbol.dispose]();
  await expect.poll(() => tray.isShown).toBe(false);
  using _newHost = await TrayHost.start(address);
  await expect.poll(() => tray.isShown).toBe(true);
});
