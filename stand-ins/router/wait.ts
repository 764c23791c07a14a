import { setTimeout } from 'node:timers/promises';

/** A pause that keeps no process alive: whoever ends the stand-in need not sit it out. */
export async function wait(milliseconds: number): Promise<void> {
  await setTimeout(milliseconds, undefined, { ref: false });
}
