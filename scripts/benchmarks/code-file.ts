import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { Benchmark } from './benchmark.ts';

const REPEATS = 9;
const module = new URL('code-file.fixture.tsx', import.meta.url);

/** Every time in a fresh page, where no code has had the time to become fast. */
async function inFreshPage(what: 'viewer' | 'editor'): Promise<number> {
  await using opened = await openComponentPage(module);
  const { page } = opened;
  await page.locator('body[data-ready]').waitFor();
  return await page.evaluate<number>(`open('${what}')`);
}

export const openCode: Benchmark = {
  name: 'open 1 MB of code',
  reference: 'in a bare CodeMirror',
  async measure() {
    const samples = [];
    for (let repeat = 0; repeat < REPEATS; repeat += 1) {
      samples.push({ ours: await inFreshPage('viewer'), reference: await inFreshPage('editor') });
    }
    return samples;
  },
};
