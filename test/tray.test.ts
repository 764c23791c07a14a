import { expect, onTestFinished, test } from 'vitest';
import { appOnDesktop } from './support/application/working-app.ts';
import { TrayHost } from './support/desktop/tray-host.ts';

const TITLE = 'Tarn Verdal';

test('closed into the tray, the application goes on with its task until it is quit there', async () => {
  const { open, start, desktop } = await appOnDesktop();
  const tray = await TrayHost.start(desktop.env.DBUS_SESSION_BUS_ADDRESS ?? '');
  onTestFinished(() => tray[Symbol.dispose]());
  const app = await start();
  const { hands, screen } = { hands: app.hands, screen: desktop.screen };
  await screen.window(TITLE);
  expect(await tray.tooltip()).toBe(TITLE);
  await hands.click({ css: '.composer textarea' });
  await hands.type('Write a list with milk\n');
  await expect.poll(() => tray.tooltip()).toBe('Tasks running: 1');
  await hands.press('Control+w');
  await expect.poll(() => screen.windows(TITLE)).toEqual([]);
  expect(await tray.tooltip()).toBe('Tasks running: 1');
  await tray.choose('Show window');
  await screen.window(TITLE);
  await tray.choose('Quit Tarn Verdal');
  expect(await app.ended).toBe(0);
  await app.allEnded();

  const atLogin = await open({ args: ['--hidden'] });
  await expect.poll(() => atLogin.output).toContain('renderer: loaded');
  expect(await screen.windows(TITLE)).toEqual([]);
  await tray.click();
  await screen.window(TITLE);
  const putAway = async () => {
    // A window is seen before the keys go to it.
    await expect.poll(() => atLogin.evaluate('document.hasFocus()')).toBe(true);
    await atLogin.hands.press('Control+w');
    await expect.poll(() => screen.windows(TITLE)).toEqual([]);
  };
  await putAway();
  tray[Symbol.dispose]();
  // Nothing else could bring it back now, so it is only minimised from here on.
  await screen.window(TITLE);
  await putAway();
  await atLogin.evaluate('void tarn.window.close()');
  expect(await atLogin.ended).toBe(0);
});
