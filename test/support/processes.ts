/**
 * Finds everything that one start has led to, also what outlived its parent: all of it inherits
 * the environment. (A browser's own children overwrite theirs, but they end with the browser.)
 */
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

export interface RunningProcess {
  readonly id: number;
  readonly command: string;
}

/** Processes that were started with "NAME=value" in their environment; Linux only. */
export function processesWith(entry: string): readonly RunningProcess[] {
  if (process.platform !== 'linux') return [];
  return readdirSync('/proc')
    .filter(name => /^\d+$/.test(name) && Number(name) !== process.pid)
    .filter(name => textOf(`/proc/${name}/environ`).split('\0').includes(entry))
    .map(name => ({
      id: Number(name),
      command: textOf(`/proc/${name}/cmdline`).replaceAll('\0', ' ').trim(),
    }));
}

/** Waits for them to end by themselves; gives those that are still there after the limit. */
export async function stillRunning(
  entry: string,
  limit: number,
): Promise<readonly RunningProcess[]> {
  const end = Date.now() + limit;
  for (;;) {
    const running = processesWith(entry);
    if (running.length === 0 || Date.now() > end) return running;
    await pause(20);
  }
}

export function killAll(processes: readonly RunningProcess[]): void {
  for (const { id } of processes) {
    try {
      process.kill(id, 'SIGKILL');
    } catch {
      // It ended by itself meanwhile.
    }
  }
}

/** Nothing for a process that has ended or belongs to somebody else. */
function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
