import { startApp } from '../../test/support/application/app.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';
import { startEmptyBrowser } from './empty-browser.ts';

const CALLS = 500;
const UPLOADS = 9;

/** Program text for the page: the milliseconds that each of several runs of `work` takes. */
function timesInPage(work: string, runs: number): string {
  return `(async () => {
    const times = [];
    for (let run = 0; run < ${runs}; run += 1) {
      const begin = performance.now();
      await ${work};
      times.push(performance.now() - begin);
    }
    return times;
  })()`;
}

/** The road of every click that needs an answer. */
export const roundTrip: Benchmark = {
  name: 'port call and its answer',
  reference: 'the shortest command to the browser',
  async measure(display) {
    using folder = disposableFolder();
    await using app = await startApp({ display });
    await using browser = await startEmptyBrowser(folder.path);
    const ours = await app.evaluate(timesInPage('tarn.ports.update.state()', CALLS));
    const samples: Sample[] = [];
    for (const time of ours as number[]) {
      samples.push({ ours: time, reference: await timeOf(() => browser.page.evaluate('0')) });
    }
    return samples;
  },
};

/** A pasted picture or recorded sound. */
export const upload: Benchmark = {
  name: '20 MB of bytes from the page to the main process',
  reference: 'a copy of them within the page',
  async measure(display) {
    await using app = await startApp({ display });
    await app.evaluate('void (globalThis.bytes = new Uint8Array(20_000_000).fill(7))');
    // A refused call has carried its bytes all the same.
    const send = "tarn.ports.transcription.appendAudio('', bytes).catch(() => {})";
    const samples: Sample[] = [];
    for (let run = 0; run < UPLOADS; run += 1) {
      const [ours = 0] = (await app.evaluate(timesInPage(send, 1))) as number[];
      const [reference = 0] = (await app.evaluate(
        timesInPage('structuredClone(bytes)', 1),
      )) as number[];
      samples.push({ ours, reference });
    }
    return samples;
  },
};
