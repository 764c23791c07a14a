import { availableParallelism } from 'node:os';

/** Half of the processors: the other half is the user's. */
export function defaultThreads(processors = availableParallelism()): number {
  return Math.min(4, Math.max(1, Math.round(processors / 2)));
}
