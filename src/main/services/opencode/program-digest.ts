/** Tells programs apart by their content, which is read only once for as long as they stay the same. */
import { stat } from 'node:fs/promises';
import { sha256File } from '../../../shared/node/digest.ts';

/** Two changes in a shorter time may leave the same mark. */
const COARSEST_TIME_MS = 2000n;

export interface KnownDigest {
  readonly state: string;
  readonly sha256: string;
}

/**
 * Only in memory: who can swap a program of the user's could as well change a note on their disk
 * that says what it was.
 */
export const knownDigests = new Map<string, KnownDigest>();

export async function programDigest(path: string): Promise<string> {
  const state = await programState(path);
  const found = knownDigests.get(path);
  if (state !== null && found?.state === state) return found.sha256;
  const sha256 = await sha256File(path);
  if (state !== null && state === (await programState(path)))
    knownDigests.set(path, { state, sha256 });
  return sha256;
}

/**
 * Other than the time of the last writing, that of the last change can't be set. Null while a later
 * change could look the same, as it always can on Windows.
 */
export async function programState(path: string): Promise<string | null> {
  if (process.platform === 'win32') return null;
  const { dev, ino, size, ctimeMs, ctimeNs } = await stat(path, { bigint: true });
  const isSettled = BigInt(Date.now()) - ctimeMs > COARSEST_TIME_MS;
  return isSettled ? [dev, ino, size, ctimeNs].join() : null;
}
