import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import type { Benchmark, Sample } from './benchmark.ts';
import { startEmptyBrowser } from './empty-browser.ts';

const RUNS = 3;
/** By then the start is over, and what it needed is given back. */
const AT_REST_MS = 15_000;

/** What the application takes from other programs while nobody uses it. It is meant to be at most twice the reference. */
export const memoryAtRest: Benchmark = {
  name: 'memory of all processes at rest, before any task',
  reference: 'the same browser with an empty window',
  unit: 'MB',
  async measure(display) {
    await using profile = await createAppProfile();
    await (await profile.start()).stop();
    using folder = disposableFolder();
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      samples.push({
        ours: await megabytesOf(() => profile.start({ display })),
        reference: await megabytesOf(() => startEmptyBrowser(folder.path)),
      });
    }
    return samples;
  },
};

async function megabytesOf(start: () => Promise<AsyncDisposable>): Promise<number> {
  const before = new Set(descendants());
  await using _running = await start();
  await pause(AT_REST_MS);
  const started = descendants().filter(id => !before.has(id));
  return started.reduce((sum, id) => sum + shareOfMemory(id), 0);
}

/** Those of this process. */
function descendants(): readonly number[] {
  const processes = readdirSync('/proc')
    .map(Number)
    .filter(Number.isInteger)
    .map(id => ({ id, parent: numberIn(`/proc/${id}/status`, /^PPid:\s+(\d+)/m) }));
  const found = new Set([process.pid]);
  // A set gives its loop what is added meanwhile, so this goes down to the last one.
  for (const ancestor of found) {
    for (const { id, parent } of processes) if (parent === ancestor) found.add(id);
  }
  found.delete(process.pid);
  return [...found];
}

/** In megabytes. What several processes share counts for each in part. */
function shareOfMemory(id: number): number {
  return numberIn(`/proc/${id}/smaps_rollup`, /^Pss:\s+(\d+) kB/m) / 1000;
}

/** 0 when the process has ended. */
function numberIn(file: string, pattern: RegExp): number {
  try {
    return Number(pattern.exec(readFileSync(file, 'utf8'))?.[1] ?? 0);
  } catch {
    return 0;
  }
}
