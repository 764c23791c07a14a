/** Fetches an image into its place. What a broken connection has left is kept, and continued. */
import { createHash, type Hash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open, rename, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { SandboxError } from '../sandbox-driver.ts';
import { freeSpaceMb } from '../tool-probes.ts';
import { followFeedRedirects } from './image-feed.ts';
import type { ImageManifest } from './image-manifest.ts';

export const PART_SUFFIX = '.part';
/** Left free for everybody else. */
const DOWNLOAD_SPACE_RESERVE_MB = 512;
const DOWNLOAD_IDLE_TIMEOUT_MS = 60_000;
const MEGABYTE = 1024 ** 2;
const DIGEST_TOLD = 12;

export type ImageFile = ImageManifest['rootfs'];

export interface DownloadOptions {
  readonly log: (line: string) => void;
  readonly signal: AbortSignal;
  readonly idleTimeoutMs?: number;
}

export async function download(
  url: URL,
  target: string,
  image: ImageFile,
  { log, signal, idleTimeoutMs = DOWNLOAD_IDLE_TIMEOUT_MS }: DownloadOptions,
  onProgress: (fraction: number) => void,
): Promise<void> {
  const part = target + PART_SUFFIX;
  const kept = (await sizeOf(part)) ?? 0;
  const offset = kept < image.size ? kept : 0;
  await assertSpace(dirname(target), image.size - offset);
  const hash = createHash('sha256');
  if (offset > 0) for await (const chunk of createReadStream(part)) hash.update(chunk);

  const stalled = new AbortController();
  const timer = setTimeout(() => stalled.abort(new Error('download stalled')), idleTimeoutMs);
  try {
    log(`sandbox image: downloading ${url}${offset > 0 ? ` from byte ${offset}` : ''}`);
    const response = await followFeedRedirects(url, {
      headers: {
        // A server may take the archive for a packed page, which would arrive unpacked.
        'accept-encoding': 'identity',
        ...(offset > 0 && { range: `bytes=${offset}-` }),
      },
      signal: AbortSignal.any([signal, stalled.signal]),
    });
    const continues = isContinuation(response, offset);
    if (offset > 0 && !continues) {
      log('sandbox image: range not honoured, downloading from the start');
    }
    const body = continues ? { hash, offset } : { hash: createHash('sha256'), offset: 0 };
    await writeBody(response, part, image.size, body, fraction => {
      timer.refresh();
      if (fraction !== null) onProgress(fraction);
    });
    await finish(part, target, body.hash.digest('hex'), image);
  } finally {
    clearTimeout(timer);
    // Lets go of a body that nobody reads any more.
    stalled.abort();
  }
}

export async function sizeOf(file: string): Promise<number | null> {
  return (await stat(file).catch(tolerateMissing))?.size ?? null;
}

/** Tells two digests that differ, as far as anybody compares them. */
export function digestHeads(actual: string, expected: string): string {
  return `${actual.slice(0, DIGEST_TOLD)}… / ${expected.slice(0, DIGEST_TOLD)}…`;
}

async function assertSpace(folder: string, missing: number): Promise<void> {
  const needed = Math.ceil(missing / MEGABYTE) + DOWNLOAD_SPACE_RESERVE_MB;
  const free = await freeSpaceMb(folder);
  if (free === null || free >= needed) return;
  throw new SandboxError('no-space', `sandbox-image-no-space: ${needed} ${free}`);
}

/** False when the file comes from its beginning. Fails when it doesn't come. */
function isContinuation({ status, headers }: Response, offset: number): boolean {
  if (status === 200) return false;
  const range = headers.get('content-range') ?? '';
  if (status === 206 && offset > 0 && range.startsWith(`bytes ${offset}-`)) return true;
  throw new Error(`sandbox-image-download-failed: HTTP ${status}`);
}

/** Reports every chunk, with the fraction when that is a new whole percentage. */
async function writeBody(
  { body }: Response,
  part: string,
  size: number,
  { hash, offset }: { readonly hash: Hash; readonly offset: number },
  onChunk: (fraction: number | null) => void,
): Promise<void> {
  if (!body) throw new Error('sandbox-image-download-empty');
  await using file = await open(part, offset > 0 ? 'a' : 'w', 0o600);
  let done = offset;
  let reported = -1;
  for await (const chunk of body) {
    done += chunk.length;
    if (done > size) throw new Error('sandbox-image-larger-than-manifest');
    hash.update(chunk);
    await file.appendFile(chunk);
    const percentage = Math.floor((done * 100) / size);
    onChunk(percentage === reported ? null : done / size);
    reported = percentage;
  }
}

async function finish(
  part: string,
  target: string,
  digest: string,
  { size, sha256 }: ImageFile,
): Promise<void> {
  if (digest === sha256 && (await sizeOf(part)) === size) return rename(part, target);
  await rm(part, { force: true });
  throw new Error(`sandbox-image-corrupted: ${digestHeads(digest, sha256)}`);
}
