import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const REPEATS = 9;

/** Every time in a fresh page, where no code has had the time to become fast. */
async function inFreshPage(opening: string): Promise<number> {
  await using opened = await openComponentPage(new URL('long-tree.fixture.tsx', import.meta.url));
  const { page } = opened;
  await page.waitForFunction('window.openTree');
  await page.evaluate(opening);
  return await page.evaluate<number>('scroll()');
}

export const scrollTree: Benchmark = {
  name: 'longest frame while a tree of 20,000 files scrolls',
  reference: 'their names as plain text',
  async measure() {
    const samples: Sample[] = [];
    for (let repeat = 0; repeat < REPEATS; repeat += 1) {
      samples.push({
        ours: await inFreshPage('openTree()'),
        reference: await inFreshPage('openText()'),
      });
    }
    return samples;
  },
};
