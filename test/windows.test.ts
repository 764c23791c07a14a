import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startVirtualDisplay, type VirtualDisplay } from '../src/shell/system/virtual-display.ts';
import { App, startApp } from './support/application/app.ts';
import { Screen } from './support/desktop/screen.ts';
import { disposableFolder } from './support/disposable-folder.ts';

const TITLE = 'Tarn Verdal';

let virtual: VirtualDisplay;
let screen: Screen;

beforeAll(async () => {
  virtual = await startVirtualDisplay();
  screen = new Screen(virtual.display);
});

afterAll(() => virtual.stop());

test('the first window stands in the middle; a second start brings it back and ends', async () => {
  const { display } = virtual;
  await using app = await startApp({ display });
  const window = await screen.window(TITLE);
  const middle = ['X=128', 'Y=20', 'WIDTH=1664', 'HEIGHT=1040'];
  await expect.poll(() => screen.place(window)).toEqual(expect.arrayContaining(middle));

  await app.evaluate('tarn.window.minimize()');
  await expect.poll(() => screen.windows(TITLE)).toEqual([]);

  await using second = new App({ display, dataDir: app.dataDir });
  expect(await second.ended).toBe(0);
  await expect.poll(() => screen.windows(TITLE)).toEqual([window]);
  await expect.poll(() => screen.focused()).toBe(window);
  await expect.poll(() => screen.place(window)).toEqual(expect.arrayContaining(middle));
});

test('a start that fails says why in a box, then ends with code 1', async () => {
  using data = disposableFolder();
  writeFileSync(join(data.path, 'verdal.sqlite'), 'this is no database'.repeat(1000));
  await using app = new App({ display: virtual.display, dataDir: data.path });
  await screen.press(await screen.window(TITLE), 'Return');
  expect(await app.ended).toBe(1);
  expect(app.output).toContain('startup failed: file is not a database (');
  await app.allEnded();
});

test("the window's own buttons work over an open dialog", async () => {
  await using app = await startApp({ display: virtual.display });
  await screen.window(TITLE);
  await app.evaluate('void (location.hash = "#/storybook")');
  await app.click({ name: 'Delete task', within: /^Dialog Delete task/ });
  await app.see({ css: '[role=dialog]' });
  await app.click('Maximize window');
  await app.see('Restore window');
  expect(await app.shows({ css: '.overlay:not(.is-closing)' })).toBe(true);
});
