import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const CLICKS = 50;

/** Agents at work change what a window knows all the time; it has to answer its user all the same. */
export const busyStore: Benchmark = {
  name: 'click while the store changes 10,000 times a second',
  reference: 'a click while nothing changes',
  async measure() {
    const module = new URL('busy-store.fixture.tsx', import.meta.url);
    await using opened = await openComponentPage(module);
    const { page } = opened;
    const answerTime = () => page.evaluate<number>('answerTime()');
    const samples: Sample[] = [];
    for (let click = 0; click < CLICKS; click += 1) {
      const reference = await answerTime();
      await page.evaluate('stop = updateSteadily(10_000)');
      await page.waitForTimeout(100);
      samples.push({ ours: await answerTime(), reference });
      await page.evaluate('stop()');
    }
    return samples;
  },
};
