/** Finds everything that one start has led to, also what outlived its parent; on Linux only. */
import { randomInt } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

export interface RunningProcess {
  readonly id: number;
  readonly command: string;
}

/** Limits that Linux hands down but has long ceased to enforce. A process bears one mark of each kind. */
const IDLE_LIMITS = {
  run: { option: 'rss', line: 'Max resident set' },
  application: { option: 'locks', line: 'Max file locks' },
} as const;

/**
 * A number that a command and all its descendants bear as a resource limit. A variable would not
 * reach them: the application keeps its environment from agents, and a sandbox clears it.
 */
export class ProcessMark {
  readonly #limit: (typeof IDLE_LIMITS)[keyof typeof IDLE_LIMITS];
  /** So large that a program which reads it feels no bound. */
  readonly #number = randomInt(2 ** 47, 2 ** 48);

  constructor(kind: keyof typeof IDLE_LIMITS) {
    this.#limit = IDLE_LIMITS[kind];
  }

  /** What to spawn in place of the command. The process that starts becomes the program itself. */
  on(program: string, words: readonly string[]): [program: string, words: readonly string[]] {
    if (process.platform !== 'linux') return [program, words];
    return ['prlimit', [`--${this.#limit.option}=${this.#number}:`, '--', program, ...words]];
  }

  isBorneBy(id: number): boolean {
    const limit = new RegExp(`^${this.#limit.line} +${this.#number} `, 'm');
    // One that has ended keeps its limits until its parent has heard of it.
    return limit.test(textOf(id, 'limits')) && /^State:\s+[^ZX\s]/m.test(textOf(id, 'status'));
  }
}

/** Those with the mark, or those that were started with "NAME=value" in their environment. */
export function processesWith(mark: ProcessMark | string): readonly RunningProcess[] {
  if (process.platform !== 'linux') return [];
  const isMarked = (id: number) =>
    typeof mark === 'string'
      ? textOf(id, 'environ').split('\0').includes(mark)
      : mark.isBorneBy(id);
  return readdirSync('/proc')
    .map(Number)
    .filter(id => Number.isInteger(id) && id !== process.pid && isMarked(id))
    .map(id => ({ id, command: textOf(id, 'cmdline').replaceAll('\0', ' ').trim() }));
}

/** Waits for them to end by themselves; gives those that are still there after the limit. */
export async function stillRunning(
  mark: ProcessMark | string,
  limit: number,
): Promise<readonly RunningProcess[]> {
  const end = Date.now() + limit;
  for (;;) {
    const running = processesWith(mark);
    if (running.length === 0 || Date.now() >= end) return running;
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

/** Also what they start between a look and the blow. */
export function killMarked(mark: ProcessMark): void {
  const struck = new Set<number>();
  for (;;) {
    const fresh = processesWith(mark).filter(({ id }) => !struck.has(id));
    if (fresh.length === 0) return;
    killAll(fresh);
    for (const { id } of fresh) struck.add(id);
  }
}

/** Nothing for a process that has ended, or that keeps this from other users. */
function textOf(id: number, file: string): string {
  try {
    return readFileSync(`/proc/${id}/${file}`, 'utf8');
  } catch {
    return '';
  }
}
