import { expect, test } from 'vitest';
import { openComponentPage, stopClock } from '../../test/support/window/component-page.ts';

async function openView() {
  const opened = await openComponentPage(new URL('resource.fixture.tsx', import.meta.url));
  const { page } = opened;
  return {
    clock: page.clock,
    run: (script: string) => page.evaluate(`(async () => void (await ${script}))()`),
    started: () => page.evaluate('started()'),
    shown: () => page.locator('p').textContent(),
    [Symbol.asyncDispose]: () => opened[Symbol.asyncDispose](),
  };
}

test('shows only the answer for the newest input', async () => {
  await using view = await openView();
  await view.run('show({ input: "a" })');
  await expect.poll(view.started).toEqual(['a']);
  await view.run('show({ input: "b" })');
  await expect.poll(view.started).toEqual(['a given up', 'b']);
  await view.run('loads[1].resolve("B")');
  await view.run('loads[0].resolve("A")');
  await expect.poll(view.shown).toBe('B');
  await view.run('show({ input: "b" })');
  await view.run('show({ input: null })');
  await expect.poll(view.shown).toBe('');
  expect(await view.started()).toHaveLength(2);
});

test('waits until the inputs rest', async () => {
  await using view = await openView();
  await stopClock(view);
  for (const input of ['a', 'ab', 'abc']) {
    await view.run(`show({ input: "${input}", delayMs: 300 })`);
    await view.clock.runFor(299);
  }
  expect(await view.shown()).toBe('loading');
  expect(await view.started()).toEqual([]);
  await view.clock.runFor(1);
  expect(await view.started()).toEqual(['abc']);
});

test('keeps the old value while loading again and after a failure, within one scope', async () => {
  await using view = await openView();
  await view.run('show({ input: "a", keep: true, scope: 1 })');
  await expect.poll(view.started).toHaveLength(1);
  await view.run('loads[0].resolve("A")');
  await expect.poll(view.shown).toBe('A');
  await view.run('reload()');
  await expect.poll(view.shown).toBe('A, loading');
  await expect.poll(view.started).toHaveLength(2);
  await view.run('loads[1].reject("offline")');
  await expect.poll(view.shown).toBe('A, offline');
  await view.run('show({ input: "a", keep: true, scope: 2 })');
  await expect.poll(view.shown).toBe('loading');
});

test('a hidden view gives up its load, and does not repeat one that was complete', async () => {
  await using view = await openView();
  const show = (paused: boolean) =>
    view.run(`show({ input: "a", reuseOnResume: true, paused: ${paused} })`);
  await show(false);
  await expect.poll(view.started).toEqual(['a']);
  await show(true);
  await expect.poll(view.started).toEqual(['a given up']);
  await expect.poll(view.shown).toBe('');
  await show(false);
  await expect.poll(view.started).toEqual(['a given up', 'a']);
  await view.run('loads[1].resolve("A")');
  await expect.poll(view.shown).toBe('A');
  await show(true);
  await show(false);
  await view.run('new Promise(resolve => setTimeout(resolve, 50))');
  expect(await view.started()).toHaveLength(2);
  expect(await view.shown()).toBe('A');
});
