/**
 * Keeps git, snapshots and text replacement off the main thread. Each kind of work has a thread of
 * its own: a large folder being recorded never holds up the list of changes, and a replacement that
 * runs away can be ended without harm to the others.
 */
import { gitRpc } from './git-rpc.ts';
import type { LaneName, Operations, OperationTable } from './operation.ts';
import { WorkerLane } from './worker-lane.ts';

const REPLACE_TIMEOUT_MS = 60_000;

export interface GitWorkerOptions<Table> {
  readonly program: URL;
  readonly table: Table;
  readonly replaceTimeout?: number;
}

export class GitWorker<Table extends OperationTable> {
  /** Every operation of the table, under the deadline of its lane. */
  readonly operations: Operations<Table>;
  readonly #table: Table;
  readonly #lanes: Readonly<Record<LaneName, WorkerLane>>;
  #closing: Promise<void> | undefined;

  constructor({ program, table, replaceTimeout = REPLACE_TIMEOUT_MS }: GitWorkerOptions<Table>) {
    this.#table = table;
    this.#lanes = {
      git: new WorkerLane(program),
      replace: new WorkerLane(program),
      remoteText: new WorkerLane(program, 'search-timeout'),
      snapshots: new WorkerLane(program),
    };
    this.operations = this.within(replaceTimeout);
  }

  /**
   * The operations under another deadline, in milliseconds, which ends whatever its lane is doing.
   * It counts only for replacing and matching text: writes to repositories and snapshots are never
   * cut off half-way.
   */
  within(deadline: number): Operations<Table> {
    const calls = Object.entries(this.#table).map(([op, { lane, result }]) => {
      const timed = lane === 'replace' || lane === 'remoteText' ? deadline : undefined;
      const call = async (...args: readonly unknown[]) => {
        if (this.#closing) throw new Error('git-worker-closed');
        return this.#lanes[lane].call({ op, args, result, deadline: timed });
      };
      return [op, call];
    });
    return Object.fromEntries(calls);
  }

  /** For good: pending calls fail, and so does every later one. */
  close(): Promise<void> {
    const stop = () =>
      Promise.all(
        Object.values(this.#lanes).map(lane => lane.stop(new Error('git-worker-closed'))),
      ).then(() => {});
    this.#closing ??= stop();
    return this.#closing;
  }
}

let shared: GitWorker<typeof gitRpc> | undefined;

/** The one worker of this process; its threads start when they are first needed. */
export function gitOperations(): GitWorker<typeof gitRpc> {
  shared ??= new GitWorker({
    program: new URL('./worker-program.ts', import.meta.url),
    table: gitRpc,
  });
  return shared;
}

export async function closeGitWorker(): Promise<void> {
  const closing = shared;
  shared = undefined;
  await closing?.close();
}
