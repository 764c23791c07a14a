import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const REPEATS = 9;

/** Every time in a fresh page, where no code has had the time to become fast. */
async function inFreshPage(opening: string): Promise<number> {
  await using opened = await openComponentPage(new URL('settings.fixture.tsx', import.meta.url));
  const { page } = opened;
  await page.waitForFunction('window.openEmpty');
  return await page.evaluate<number>(opening);
}

async function compare(ours: string, reference: string): Promise<readonly Sample[]> {
  const samples: Sample[] = [];
  for (let repeat = 0; repeat < REPEATS; repeat += 1) {
    samples.push({ ours: await inFreshPage(ours), reference: await inFreshPage(reference) });
  }
  return samples;
}

export const openSettings: Benchmark = {
  name: 'open the settings',
  reference: 'an empty dialog',
  measure: () => compare('openSettings()', 'openEmpty()'),
};

export const openArchive: Benchmark = {
  name: 'open an archive of 5,000 chats',
  reference: 'one of 50',
  measure: () => compare('openArchive(5000)', 'openArchive(50)'),
};
