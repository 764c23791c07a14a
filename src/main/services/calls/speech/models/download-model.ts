/** Downloads one speech model. What has arrived stays, and the next attempt goes on from there. */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { chmod, mkdir, open, rename, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { TranscriptionError } from '../../../../../domain/calls/transcription-errors.ts';
import { tolerateMissing } from '../../../../../shared/node/file-errors.ts';
import { isRecord, messageOf } from '../../../../../shared/unknown-values.ts';
import type { ModelEntry } from './models-manifest.ts';

const ATTEMPTS = 3;
/** Others may read them: there is nothing private in models. */
export const MODEL_MODE = 0o644;
/** With these another attempt would end the same. */
const FINAL: readonly TranscriptionError[] = ['models-checksum', 'models-size', 'models-disk-full'];

export type Fetch = (
  url: string,
  init: { readonly headers: Record<string, string>; readonly signal: AbortSignal },
) => Promise<Response>;

export interface DownloadOptions {
  readonly signal: AbortSignal;
  readonly log: (line: string) => void;
  /** How much of the file is on the disk. */
  readonly onBytes: (bytes: number) => void;
  readonly attempts?: number;
  /** Milliseconds before the attempt that follows the given one. */
  readonly retryDelay?: (attempt: number) => number;
  readonly fetch?: Fetch;
}

export async function downloadEntry(
  entry: ModelEntry,
  target: string,
  options: DownloadOptions,
): Promise<void> {
  const { signal, log, attempts = ATTEMPTS, retryDelay = attempt => attempt * 2000 } = options;
  const part = `${target}.part`;
  await mkdir(dirname(target), { recursive: true });
  for (let attempt = 1; ; attempt++) {
    try {
      await fetchPart(entry, part, options);
      break;
    } catch (error) {
      signal.throwIfAborted();
      if (attempt >= attempts || FINAL.includes(downloadError(error))) throw error;
      log(`${entry.path}: ${messageOf(error)}; retrying`);
      await wait(retryDelay(attempt), undefined, { signal });
    }
  }
  if ((await sha256Of(part, signal)) !== entry.sha256) {
    await rm(part, { force: true });
    throw new Error('models-checksum' satisfies TranscriptionError);
  }
  await chmod(part, MODEL_MODE).catch(() => {});
  await rename(part, target);
}

/** One attempt at the rest of a file. */
async function fetchPart(
  { url, size }: ModelEntry,
  part: string,
  { signal, onBytes, fetch = globalThis.fetch }: DownloadOptions,
): Promise<void> {
  let held = (await stat(part).catch(tolerateMissing))?.size ?? 0;
  if (held > size) {
    await rm(part, { force: true });
    held = 0;
  }
  if (held === size) return onBytes(size);
  const headers: Record<string, string> = held > 0 ? { range: `bytes=${held}-` } : {};
  const response = await fetch(url, { headers, signal });
  if (!response.ok || !response.body) {
    await response.body?.cancel();
    if (response.status !== 416 || held === 0) throw new Error(`HTTP ${response.status}`);
    await rm(part, { force: true });
    throw new Error('range not satisfiable');
  }
  // A server that doesn't know ranges begins anew.
  if (response.status !== 206) held = 0;
  onBytes(held);
  const file = await open(part, held > 0 ? 'a' : 'w', MODEL_MODE);
  try {
    for await (const chunk of response.body) {
      signal.throwIfAborted();
      if (held + chunk.length > size) {
        throw new Error('models-size' satisfies TranscriptionError);
      }
      await file.appendFile(chunk);
      held += chunk.length;
      onBytes(held);
    }
    // Once it has its digest, nobody reads the whole of it again.
    await file.sync();
  } finally {
    await file.close();
  }
  if (held !== size) throw new Error(`short download (${held}/${size})`);
}

export async function sha256Of(file: string, signal: AbortSignal): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(file, { signal, highWaterMark: 1024 * 1024 })) {
    hash.update(chunk);
  }
  return hash.digest('hex');
}

/** What the user is told. A failure may lie behind others. */
export function downloadError(error: unknown): TranscriptionError {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (isRecord(cause) && cause.code === 'ENOSPC') return 'models-disk-full';
    const known = [...FINAL, 'models-network' as const].find(code => code === messageOf(cause));
    if (known) return known;
  }
  return 'models-network';
}
