/** Keeps the exponent where numbers stay exact. */
const DOUBLINGS_MAX = 30;

/** How long to wait before the next attempt: twice as long each time, up to `maximum`. */
export function backoffMs(failures: number, base: number, maximum: number): number {
  const doublings = Math.min(Math.max(Math.trunc(failures), 0), DOUBLINGS_MAX);
  return Math.min(maximum, base * 2 ** doublings);
}
