import { expect, test } from 'vitest';
import { appOnDesktop } from './support/application/working-app.ts';

const FIELD = { css: '.composer textarea' };

test('a text is cut and pasted by its menu, and keeps the focus meanwhile', async () => {
  const { start, desktop } = await appOnDesktop();
  const app = await start();
  const { hands } = app;
  await desktop.screen.window('Tarn Verdal');
  const text = () => app.evaluate('document.activeElement.value');
  const openMenus = () => app.evaluate("document.querySelectorAll(':root > div').length");
  const closed = Number(await openMenus());

  /** Counted from the last entry of the menu. */
  async function choose(entry: number): Promise<void> {
    await desktop.screen.use('click', '3');
    await expect.poll(openMenus).toBe(closed + 1);
    await hands.press('End');
    for (let up = 0; up < entry; up += 1) await hands.press('ArrowUp');
    await hands.press('Enter');
    await expect.poll(openMenus).toBe(closed);
  }

  await hands.click(FIELD);
  await hands.writeIn('ru');
  await hands.type('список');
  await choose(1);
  await expect.poll(() => app.evaluate('String(getSelection())')).toBe('список');
  await choose(4);
  await expect.poll(text).toBe('');
  await choose(1);
  await expect.poll(text).toBe('список');
});
