import { setTimeout as pause } from 'node:timers/promises';
import { openComponentPage } from '../../test/support/window/component-page.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const REPEATS = 5;
const SAMPLE_MS = 4000;
const FRAME_MS = 1000 / 60;
const module = new URL('followed-call.fixture.tsx', import.meta.url);

/** The page's work for each picture while it plays, words, phrases and scrolling together. */
async function frameOf(minutes: number): Promise<number> {
  await using opened = await openComponentPage(module);
  const { page } = opened;
  await page.evaluate(`play(${minutes * 60})`);
  await page.locator('.is-now').waitFor();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const times = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    const metric = (wanted: string) =>
      metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
    return { now: metric('Timestamp'), busy: metric('TaskDuration') };
  };
  await pause(SAMPLE_MS / 4);
  const before = await times();
  await pause(SAMPLE_MS);
  const after = await times();
  return ((after.busy - before.busy) / (after.now - before.now)) * FRAME_MS;
}

/** Meant to take at most 1.5 times the reference. */
export const followCall: Benchmark = {
  name: "the page's work in a frame while it follows a call of two hours",
  reference: 'one of five minutes',
  async measure() {
    const samples: Sample[] = [];
    for (let repeat = 0; repeat < REPEATS; repeat += 1) {
      samples.push({ ours: await frameOf(120), reference: await frameOf(5) });
    }
    return samples;
  },
};
