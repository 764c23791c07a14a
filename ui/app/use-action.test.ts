import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

async function openView(props: object) {
  const opened = await openComponentPage(new URL('action.fixture.tsx', import.meta.url));
  const { page } = opened;
  await page.waitForFunction('window.act');
  await page.evaluate(`show(${JSON.stringify(props)})`);
  const shown = () => page.locator('p').textContent();
  await expect.poll(shown).toBe('');
  return {
    run: (script: string) => page.evaluate(`void (${script})`),
    valueOf: (name: string) => page.evaluate(name),
    shown,
    [Symbol.asyncDispose]: () => opened[Symbol.asyncDispose](),
  };
}

test('is busy until the last of several runs has ended, and says what failed', async () => {
  await using view = await openView({});
  await view.run('act()');
  await view.run('act()');
  await view.run('answers[0].resolve()');
  await expect.poll(() => view.valueOf('results')).toEqual([true]);
  expect(await view.shown()).toBe('busy');
  await view.run('answers[1].reject(new Error("no"))');
  await expect.poll(view.shown).toMatch(/пошло не так/);
  await view.run('act()');
  await expect.poll(view.shown).toBe('busy');
});

test('refuses a second run while an exclusive one is under way', async () => {
  await using view = await openView({ exclusive: true });
  await view.run('act()');
  await view.run('act()');
  await expect.poll(() => view.valueOf('results')).toEqual([false]);
  expect(await view.valueOf('answers.length')).toBe(1);
});

test('tells a closed view nothing', async () => {
  await using view = await openView({ reports: true });
  await view.run('act()');
  await view.run('close()');
  await view.run('answers[0].reject(new Error("late"))');
  await expect.poll(() => view.valueOf('results')).toEqual([false]);
  expect(await view.valueOf('reported')).toEqual([]);
});
