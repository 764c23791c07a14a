/**
 * For long rows of small steps on files. Done at once, each takes a fraction of the time that handing
 * it to another thread does; between them everything else must have its turn.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';

const TURN_MS = 8;

let begin = 0;

/** To be awaited before every step. */
export async function othersTurn(): Promise<void> {
  if (performance.now() - begin < TURN_MS) return;
  await nextTurn();
  begin = performance.now();
}
