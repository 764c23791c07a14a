import { readFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

interface Heard {
  readonly lengths: readonly [number, number];
  readonly hertz: readonly [number, number];
  readonly ends: number;
  /** Microphones and tabs that are still listened to. */
  readonly open: number;
}

const WORKLET = new URL('../../../ui/public/capture-worklet.js', import.meta.url);

async function openTones() {
  const opened = await openComponentPage(new URL('capture-tones.fixture.ts', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.evaluate(`serveWorklet(${JSON.stringify(readFileSync(WORKLET, 'utf8'))})`);
  // Pages make no sound before somebody has touched them.
  await page.mouse.click(1, 1);
  return {
    run: (code: string) => page.evaluate<unknown>(code),
    heard: () => page.evaluate<Heard>('heard()'),
  };
}

test('a tab and the microphone are recorded side by side, until the tab is no longer shared', async () => {
  const { run, heard } = await openTones();
  const started = run('start()');
  await run('shareTab()');
  expect(await started).toBe('tab: true');
  expect(await run('start()')).toBe('already-recording');
  await expect.poll(async () => (await heard()).lengths[0]).toBeGreaterThan(16_000);

  await run('unshareTab()');
  await expect.poll(heard).toMatchObject({ ends: 1, open: 0 });
  const { lengths, hertz } = await heard();
  expect(lengths[0]).toBe(lengths[1]);
  expect(Math.abs(hertz[0] - 500)).toBeLessThan(20);
  expect(Math.abs(hertz[1] - 1000)).toBeLessThan(40);
});

test('who stops while the browser still asks for a tab is not recorded', async () => {
  const { run, heard } = await openTones();
  const started = run('start()');
  await run('stop()');
  await run('shareTab()');
  expect(await started).toBe('capture-failed');
  expect(await heard()).toMatchObject({ lengths: [0, 0], ends: 0, open: 0 });
});
