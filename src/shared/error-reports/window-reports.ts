/** How much a window may report of its failures: a page that fails in a loop must not flood us. */

/** An uncaught error, a promise whose failure nobody took, or a component that could not be drawn. */
export const RENDERER_REPORT_KINDS = ['error', 'rejection', 'react'] as const;

/** The longest texts, in characters. */
export const RENDERER_REPORT_LIMITS = {
  name: 200,
  message: 2000,
  stack: 16_000,
  componentStack: 8000,
} as const;

const RENDERER_REPORTS_PER_MINUTE = 20;

const MINUTE_MS = 60_000;

/** Answers for each report whether it may still go. The clock counts milliseconds. */
export function reportLimiter(
  perMinute = RENDERER_REPORTS_PER_MINUTE,
  // Unlike the time of day it never goes back.
  clock = () => performance.now(),
): () => boolean {
  let admitted: readonly number[] = [];
  return () => {
    const now = clock();
    admitted = admitted.filter(time => now - time < MINUTE_MS);
    if (admitted.length >= perMinute) return false;
    admitted = [...admitted, now];
    return true;
  };
}
