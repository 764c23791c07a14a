import { createWriteStream } from 'node:fs';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

const DOWNLOAD_STALL_MS = 60_000;
const DOWNLOAD_TOTAL_MS = 15 * 60_000;

export type Download = (url: string, file: string) => Promise<void>;

/** A server that falls silent must not hold the preparation for good. */
export const defaultDownload: Download = async (url, file) => {
  const abort = new AbortController();
  const giveUp = (why: string) => () => abort.abort(new Error(`download ${url}: ${why}`));
  const stalled = setTimeout(giveUp('no data for 60 s'), DOWNLOAD_STALL_MS);
  const overdue = setTimeout(giveUp('longer than 15 min'), DOWNLOAD_TOTAL_MS);
  try {
    const response = await fetch(url, { signal: abort.signal });
    if (!response.ok || !response.body) {
      await response.body?.cancel();
      throw new Error(`download ${url}: HTTP ${response.status}`);
    }
    const watched = new Transform({
      transform(chunk, _, done) {
        stalled.refresh();
        done(null, chunk);
      },
    });
    const target = createWriteStream(file, { mode: 0o600 });
    await pipeline(response.body, watched, target, { signal: abort.signal });
  } catch (error) {
    abort.signal.throwIfAborted();
    throw error;
  } finally {
    clearTimeout(stalled);
    clearTimeout(overdue);
  }
};
