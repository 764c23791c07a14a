import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { type App, startApp } from '../../test/support/application/app.ts';
import { type AppProfile, createAppProfile } from '../../test/support/application/app-profile.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import type { Benchmark, Sample } from './benchmark.ts';
import { startEmptyBrowser } from './empty-browser.ts';

const RUNS = 9;
const USE_MS = 4000;
const PAINTED = `new Promise(painted => {
  new PerformanceObserver(painted).observe({ type: 'paint', buffered: true });
})`;

const REFERENCE = 'the same browser, until it shows an empty window';

/** What a user who is signed in waits for. It is meant to be at most 1 s more than the reference. */
export const start: Benchmark = {
  name: 'npm start, until the window takes a task',
  reference: REFERENCE,
  async measure(display) {
    await using profile = await createAppProfile();
    await useAsPeopleDo(() => profile.start({ display }));
    return await besideEmptyBrowser(() => startWithNpm(profile, display));
  },
};

/** The application's own share. It is meant to be at most 1.5 times the reference. */
export const processStart: Benchmark = {
  name: 'start of the process, until a port call is answered',
  reference: REFERENCE,
  async measure(display) {
    using data = disposableFolder();
    const open = () => startApp({ dataDir: data.path, display });
    await useAsPeopleDo(open);
    return await besideEmptyBrowser(async () => {
      const begin = performance.now();
      await using app = await open();
      await app.call('update.state');
      return performance.now() - begin;
    });
  },
};

/** The browser keeps the scripts compiled that it has met twice, and does so a moment after a start. */
async function useAsPeopleDo(open: () => Promise<App>): Promise<void> {
  for (let time = 0; time < 2; time += 1) {
    await using _app = await open();
    await pause(USE_MS);
  }
}

async function besideEmptyBrowser(startOurs: () => Promise<number>): Promise<Sample[]> {
  using folder = disposableFolder();
  const samples: Sample[] = [];
  for (let run = 0; run <= RUNS; run += 1) {
    samples.push({ ours: await startOurs(), reference: await startReference(folder.path) });
  }
  // The very first start has folders to fill, which no other has.
  return samples.slice(1);
}

/** Starts a profile with more in it, each time beside one without. */
export async function startsBeside(
  alone: AppProfile,
  burdened: AppProfile,
  display: string,
): Promise<Sample[]> {
  for (const profile of [alone, burdened]) await useAsPeopleDo(() => profile.start({ display }));
  const samples: Sample[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const ours = await startWithNpm(burdened, display);
    samples.push({ ours, reference: await startWithNpm(alone, display) });
  }
  return samples;
}

async function startWithNpm({ dataDir, env }: AppProfile, display: string): Promise<number> {
  const probe = `--node-options=--import=${new URL('start-probe.js', import.meta.url)}`;
  const begin = performance.now();
  const npm = spawn('npm', ['start', probe, '--', `--user-data-dir=${dataDir}`], {
    cwd: join(import.meta.dirname, '../..'),
    // In a new home npm would first ask its registry for a newer npm.
    env: { ...process.env, ...env, DISPLAY: display, npm_config_update_notifier: 'false' },
    stdio: ['ignore', 'pipe', 'ignore'],
    // All of it is ended as by Ctrl+C.
    detached: true,
  });
  const ended = once(npm, 'close');
  for await (const line of createInterface(npm.stdout)) {
    if (line !== 'the window takes a task') continue;
    const time = performance.now() - begin;
    npm.stdout.resume();
    process.kill(-Number(npm.pid), 'SIGINT');
    await ended;
    return time;
  }
  throw new Error('npm start has ended without a window');
}

async function startReference(folder: string): Promise<number> {
  const begin = performance.now();
  await using browser = await startEmptyBrowser(folder);
  await browser.page.sendRaw('Runtime.evaluate', { expression: PAINTED, awaitPromise: true });
  return performance.now() - begin;
}
