import { join } from 'node:path';
import { startApp } from '../../test/support/app.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import type { Benchmark, Sample } from './benchmark.ts';
import { startEmptyBrowser } from './empty-browser.ts';

const RUNS = 9;
const PAINTED = `new Promise(painted => {
  new PerformanceObserver(painted).observe({ type: 'paint', buffered: true });
})`;

/** What a user waits for. */
export const start: Benchmark = {
  name: 'start, until a port call is answered',
  reference: 'the same browser, until it shows an empty window',
  async measure(display) {
    using folder = disposableFolder();
    const samples: Sample[] = [];
    for (let run = 0; run <= RUNS; run += 1) {
      const ours = await startOurs(join(folder.path, 'ours'), display);
      const reference = await startReference(join(folder.path, 'reference'));
      // The very first start has folders to fill, which no other has.
      if (run > 0) samples.push({ ours, reference });
    }
    return samples;
  },
};

async function startOurs(dataDir: string, display: string): Promise<number> {
  const begin = performance.now();
  await using app = await startApp({ dataDir, display });
  await app.call('update.state');
  return performance.now() - begin;
}

async function startReference(folder: string): Promise<number> {
  const begin = performance.now();
  await using browser = await startEmptyBrowser(folder);
  await browser.page.sendRaw('Runtime.evaluate', { expression: PAINTED, awaitPromise: true });
  return performance.now() - begin;
}
