/** When the list of changes is read again: it follows a working agent without asking all the time. */

const FRESH_MS = 5000;
const PAUSE_MS = 1000;
const BURST_MS = 300;

export interface RefreshState {
  /** When the last reading began or ended; 0 when the next moment at which it can be is right. */
  readonly at: number;
  /** The messages of the chat when the last reading began. */
  readonly feed: unknown;
  readonly busy: boolean;
}

/** Milliseconds; null when there is no need to read. */
export function changesRefreshDelay(
  { at, feed, busy }: RefreshState,
  currentFeed: unknown,
  now: number,
  needsFresh: boolean,
): number | null {
  const isSameFeed = feed === currentFeed;
  if (busy && isSameFeed) return null;
  if (!needsFresh && isSameFeed && now - at < FRESH_MS) return null;
  return needsFresh || now - at >= PAUSE_MS ? 0 : BURST_MS;
}
