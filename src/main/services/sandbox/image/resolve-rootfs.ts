/** Finds the image of the virtual machine on this computer, or fetches it. */
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256File } from '../../../../shared/node/digest.ts';
import {
  type DownloadOptions,
  digestHeads,
  download,
  type ImageFile,
  PART_SUFFIX,
  sizeOf,
} from './download-image.ts';
import { feedFileUrl } from './image-feed.ts';
import { IMAGE_FILE_NAME, readManifest } from './image-manifest.ts';

export interface ResolvedRootfs {
  readonly path: string;
  readonly sha256: string;
}

export interface RootfsOptions extends DownloadOptions {
  /** The first that has a manifest counts. The image itself may lie beside it. */
  readonly manifestDirs: readonly string[];
  readonly cacheDir: string;
  /** The folder of images on the web; nothing is fetched when empty. */
  readonly feedUrl: string;
}

export async function resolveRootfs(
  options: RootfsOptions,
  onProgress: (fraction: number) => void,
): Promise<ResolvedRootfs> {
  const { manifestDirs, cacheDir, log } = options;
  const found = await readManifest(manifestDirs);
  if (!found) throw new Error('sandbox-image-manifest-missing');
  const image = found.manifest.rootfs;
  const { sha256 } = image;

  const shipped = join(found.dir, image.file);
  if ((await sizeOf(shipped)) === image.size) {
    await requireIntact(shipped, sha256);
    onProgress(1);
    return { path: shipped, sha256 };
  }

  await mkdir(cacheDir, { recursive: true });
  const cached = join(cacheDir, image.file);
  if ((await sizeOf(cached)) === image.size) {
    if (await isIntact(cached, image)) {
      onProgress(1);
      return { path: cached, sha256 };
    }
    log('sandbox image: cached file fails the checksum; downloading again');
    await rm(cached, { force: true });
  }

  await fetchImage(cached, image, options, onProgress);
  await removeOtherImages(cacheDir, image.file);
  return { path: cached, sha256 };
}

async function fetchImage(
  cached: string,
  image: ImageFile,
  options: RootfsOptions,
  onProgress: (fraction: number) => void,
): Promise<void> {
  const { feedUrl, signal } = options;
  const part = cached + PART_SUFFIX;
  signal.throwIfAborted();
  // All had arrived when the application ended.
  if ((await sizeOf(part)) === image.size && (await isIntact(part, image))) {
    signal.throwIfAborted();
    await rename(part, cached);
    onProgress(1);
    return;
  }
  if (feedUrl === '') throw new Error('sandbox-image-download-disabled');
  await download(feedFileUrl(feedUrl, image.file), cached, image, options, onProgress);
}

async function requireIntact(file: string, expected: string): Promise<void> {
  const actual = await sha256File(file).catch(() => 'unavailable');
  if (actual === expected) return;
  throw new Error(`sandbox-image-intact-check-failed: ${digestHeads(actual, expected)}`);
}

async function isIntact(file: string, { sha256 }: ImageFile): Promise<boolean> {
  return (await sha256File(file).catch(() => null)) === sha256;
}

/** Those of other versions, which nobody will ask for again. */
async function removeOtherImages(cacheDir: string, kept: string): Promise<void> {
  const names = await readdir(cacheDir).catch(() => []);
  const others = names.filter(
    name => name !== kept && IMAGE_FILE_NAME.test(name.replace(/\.part$/, '')),
  );
  await Promise.allSettled(others.map(name => rm(join(cacheDir, name), { force: true })));
}
