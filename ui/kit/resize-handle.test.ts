import { expect, test } from 'vitest';
import { openComponentPage, stopClock } from '../../test/support/window/component-page.ts';

const fixture = new URL('resize-handle.fixture.tsx', import.meta.url);

test('a panel follows the pointer and the arrow keys, and keeps a width only once it is settled', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const right = page.getByRole('separator').first();
  const left = page.getByRole('separator').last();
  const widthOf = (handle: typeof right) => () => handle.getAttribute('aria-valuenow');
  const commits = () => page.evaluate('commits.splice(0)');
  const drag = async (handle: typeof right, distance: number) => {
    const box = await handle.boundingBox();
    if (!box) throw new Error('the handle is not on the page');
    await page.mouse.move(box.x + 5, box.y + 5);
    await page.mouse.down();
    await page.mouse.move(box.x + 5 + distance, box.y + 5, { steps: 5 });
  };

  await stopClock(page);
  await right.press('ArrowRight');
  await page.clock.runFor(299);
  await right.press('Shift+ArrowRight');
  await expect.poll(widthOf(right)).toBe('368');
  await page.clock.runFor(299);
  expect(await commits()).toEqual([]);
  await page.clock.runFor(1);
  expect(await commits()).toEqual([368]);

  // A drag first keeps what the keys have reached.
  await right.press('ArrowLeft');
  await drag(right, 200);
  await page.clock.resume();
  await expect.poll(widthOf(right)).toBe('420');
  expect(await commits()).toEqual([352]);
  await page.mouse.up();
  expect(await commits()).toEqual([420]);

  // With the handle on its left edge a panel grows to the left.
  await drag(left, -50);
  await expect.poll(widthOf(left)).toBe('338');
  await page.evaluate('dispatchEvent(new Event("blur"))');
  await page.mouse.move(300, 300);
  await page.mouse.up();
  await expect.poll(widthOf(left)).toBe('338');
  expect(await commits()).toEqual([]);
});
