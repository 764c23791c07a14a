/** The arrow keys bring earlier prompts back, but never over words that the user has written. */
import type { HistoryStep } from './composer-keys.ts';

/** The position of the composer's own text, before the newest prompt. */
export const NOTHING_RECALLED = -1;

/** Null when the key has to move the caret instead. `prompts` has the newest first. */
export function promptHistoryStep(
  index: number,
  step: HistoryStep,
  current: string,
  prompts: readonly string[],
): { readonly next: number; readonly value: string } | null {
  if (current !== (index === NOTHING_RECALLED ? '' : prompts[index])) return null;
  const next = Math.min(index + step, prompts.length - 1);
  if (next === index || next < NOTHING_RECALLED) return null;
  return { next, value: prompts[next] ?? '' };
}
