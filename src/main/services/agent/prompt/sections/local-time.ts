/** Sweden writes dates as ISO does: 2026-01-31. */
const ISO_LIKE = 'sv-SE';

export function localDay(now: number): string {
  return new Date(now).toLocaleDateString(ISO_LIKE);
}
