import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const REPEATS = 9;
const module = new URL('long-document.fixture.tsx', import.meta.url);

/** Every time in a fresh page, where no code has had the time to become fast. */
async function inFreshPage(content: string, result: 'opened' | 'scrolled'): Promise<number> {
  await using opened = await openComponentPage(module);
  const { page } = opened;
  await page.locator('.md').waitFor();
  const time = await page.evaluate<number>(`open('${content}')`);
  return result === 'opened' ? time : await page.evaluate<number>('scroll()');
}

async function measure(result: 'opened' | 'scrolled'): Promise<readonly Sample[]> {
  const samples: Sample[] = [];
  for (let repeat = 0; repeat < REPEATS; repeat += 1) {
    samples.push({
      ours: await inFreshPage('document', result),
      reference: await inFreshPage('text', result),
    });
  }
  return samples;
}

export const openDocument: Benchmark = {
  name: 'open 1 MB of Markdown',
  reference: 'the same as plain text',
  measure: () => measure('opened'),
};

export const scrollDocument: Benchmark = {
  name: 'longest frame while 1 MB of Markdown scrolls',
  reference: 'the same as plain text',
  measure: () => measure('scrolled'),
};
