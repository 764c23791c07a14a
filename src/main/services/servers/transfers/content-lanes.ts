import { Limiter } from '../../../../shared/limiter.ts';

/** On a long line the answers take most of the time, on a disk the flushing: others go on meanwhile. */
const AT_ONCE = 12;
const LARGE_BYTES = 8 * 1024 ** 2;
const LARGE_AT_ONCE = 2;

/**
 * Works on contents that are held in memory whole: on many small ones at once and on few large ones.
 * Gives the results in the order of the items. After a failure nothing more begins, and what runs is
 * told by the signal; the failure comes when all have ended.
 */
export async function eachContent<Item, Result>(
  items: readonly Item[],
  bytesOf: (item: Item) => number,
  work: (item: Item, stopped: AbortSignal) => Promise<Result>,
): Promise<readonly Result[]> {
  const waiting = items.entries();
  const largeOnes = new Limiter(LARGE_AT_ONCE);
  const stop = new AbortController();
  const results: Result[] = [];
  const failures: unknown[] = [];
  const workOn = async () => {
    for (const [index, item] of waiting) {
      const run = async () => {
        if (!stop.signal.aborted) results[index] = await work(item, stop.signal);
      };
      await (bytesOf(item) > LARGE_BYTES ? largeOnes.run(run) : run());
    }
  };
  const lanes = Array.from({ length: AT_ONCE }, () =>
    workOn().catch(error => {
      failures.push(error);
      stop.abort();
    }),
  );
  await Promise.all(lanes);
  if (failures.length > 0) throw failures[0];
  return results;
}
