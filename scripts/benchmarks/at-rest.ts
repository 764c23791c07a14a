import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import type { Benchmark, Sample } from './benchmark.ts';
import { startEmptyBrowser } from './empty-browser.ts';

const RUNS = 3;
/** By then the start is over, and what it needed is given back. */
const AT_REST_MS = 15_000;
const WATCHED_MS = 30_000;
/** The system counts processor time in these. */
const TICK_MS = 10;

const REFERENCE = 'the same browser with an empty field for text';
/** The application's window has one, too, and most of what it takes at rest is the blinking of its caret. */
const FOCUSED_FIELD = `document.body.replaceChildren(document.createElement('textarea'));
document.body.firstChild.focus()`;

/** What the application takes from other programs while nobody uses it. It is meant to be at most twice the reference. */
export const memoryAtRest: Benchmark = {
  name: 'memory of all processes at rest, before any task',
  reference: REFERENCE,
  unit: 'MB',
  measure: display =>
    atRest(display, async ids => ids.reduce((sum, id) => sum + shareOfMemory(id), 0)),
};

/** It is meant to be at most 1 % of a core more than the reference. */
export const processorAtRest: Benchmark = {
  name: 'processor time at rest, before any task',
  reference: REFERENCE,
  unit: '% of a core',
  measure: display =>
    atRest(display, async ids => {
      const used = () => ids.reduce((sum, id) => sum + processorTime(id), 0);
      const before = used();
      await pause(WATCHED_MS);
      return ((used() - before) / WATCHED_MS) * 100;
    }),
};

type Measure = (processes: readonly number[]) => Promise<number>;

async function atRest(display: string, measure: Measure): Promise<readonly Sample[]> {
  await using profile = await createAppProfile();
  await (await profile.start()).stop();
  using folder = disposableFolder();
  const samples: Sample[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    samples.push({
      ours: await measured(() => profile.start({ display }), measure),
      reference: await measured(() => startWithField(folder.path), measure),
    });
  }
  return samples;
}

async function startWithField(folder: string): Promise<AsyncDisposable> {
  const browser = await startEmptyBrowser(folder);
  await browser.page.evaluate(FOCUSED_FIELD);
  return browser;
}

async function measured(start: () => Promise<AsyncDisposable>, measure: Measure): Promise<number> {
  const before = new Set(descendants());
  await using _running = await start();
  await pause(AT_REST_MS);
  return await measure(descendants().filter(id => !before.has(id)));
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

/** In milliseconds, since the process began. */
function processorTime(id: number): number {
  // The name of the program, in brackets, may hold anything.
  const times = /\) \S(?: -?\d+){10} (\d+) (\d+) /;
  const own = `/proc/${id}/stat`;
  return (numberIn(own, times) + numberIn(own, times, 2)) * TICK_MS;
}

/** 0 when the process has ended. */
function numberIn(file: string, pattern: RegExp, group = 1): number {
  try {
    return Number(pattern.exec(readFileSync(file, 'utf8'))?.[group] ?? 0);
  } catch {
    return 0;
  }
}
