import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const REPEATS = 9;
const module = new URL('long-diff.fixture.tsx', import.meta.url);

/** Every time in a fresh page, where no code has had the time to become fast. */
async function openedIn(lines: number): Promise<number> {
  await using opened = await openComponentPage(module);
  const { page } = opened;
  await page.locator('.diff-line').first().waitFor();
  const time = await page.evaluate<number>(`open(${lines})`);
  return time;
}

export const openDiff: Benchmark = {
  name: 'open a difference of 5,000 lines',
  reference: 'one of 100 lines',
  async measure() {
    const samples: Sample[] = [];
    for (let repeat = 0; repeat < REPEATS; repeat += 1) {
      samples.push({ ours: await openedIn(5000), reference: await openedIn(100) });
    }
    return samples;
  },
};
