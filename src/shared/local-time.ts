/** Sweden writes dates as ISO does: 2026-01-31 14:05. */
const ISO_LIKE = 'sv-SE';

export function localDay(time: number): string {
  return new Date(time).toLocaleDateString(ISO_LIKE);
}

export function localMinute(time: number): string {
  return new Date(time).toLocaleString(ISO_LIKE, { dateStyle: 'short', timeStyle: 'short' });
}
