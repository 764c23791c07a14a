/** The package manager that brings the kit's own Python: one release, known by its digest. */
import { chmod, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PinnedFiles } from '../../../shared/build-settings.ts';
import { sha256File } from '../../../shared/node/digest.ts';
import { isFile } from '../../../shared/node/file-kinds.ts';
import { windowsSystem32 } from '../sandbox/windows-command-line.ts';
import type { Download } from './download.ts';
import { lastLines, type RunCommand } from './kit-commands.ts';

export const UV_VERSION = '0.13.7';
const UV_EXTRACT_TIMEOUT_MS = 120_000;

interface UvAsset {
  readonly target: string;
  readonly archive: 'tar.gz' | 'zip';
}

export const UV_ASSETS: Readonly<Record<string, UvAsset>> = {
  'darwin-arm64': { target: 'aarch64-apple-darwin', archive: 'tar.gz' },
  'darwin-x64': { target: 'x86_64-apple-darwin', archive: 'tar.gz' },
  'linux-x64': { target: 'x86_64-unknown-linux-gnu', archive: 'tar.gz' },
  'linux-arm64': { target: 'aarch64-unknown-linux-gnu', archive: 'tar.gz' },
  'win32-x64': { target: 'x86_64-pc-windows-msvc', archive: 'zip' },
  'win32-arm64': { target: 'aarch64-pc-windows-msvc', archive: 'zip' },
};

export interface UvPlace {
  readonly platform: NodeJS.Platform;
  readonly arch: string;
  /** Holds a folder for each version. */
  readonly root: string;
  readonly pinned: PinnedFiles;
  readonly run: RunCommand;
  readonly download: Download;
}

export function uvArchiveName({ target, archive }: UvAsset): string {
  return `uv-${target}.${archive}`;
}

/** Whether this build knows the digest of any: then kits come from uv, on every system. */
export function isUvPinned(pinned: PinnedFiles): boolean {
  return Object.values(UV_ASSETS).some(asset => Object.hasOwn(pinned, uvArchiveName(asset)));
}

/** The path of the program, fetched where it is missing. */
export async function ensureUv(place: UvPlace): Promise<string> {
  const { platform, arch, root, pinned, run, download } = place;
  const key = `${platform}-${arch}`;
  const asset = UV_ASSETS[key];
  const pin = asset && pinned[uvArchiveName(asset)];
  if (!asset || !pin) throw new Error(`documents: no pinned uv for ${key}`);
  const folder = join(root, UV_VERSION);
  const name = platform === 'win32' ? 'uv.exe' : 'uv';
  const program = join(folder, name);
  const mark = join(folder, 'verified');
  const verified = await readFile(mark, 'utf8').catch(() => '');
  if (verified.trim() === pin.sha256 && (await isFile(program))) return program;

  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  const archive = join(folder, `uv.${asset.archive}`);
  await download(pin.url, archive);
  const digest = await sha256File(archive);
  if (digest !== pin.sha256) {
    await rm(folder, { recursive: true, force: true });
    throw new Error(`documents: uv checksum mismatch (${digest})`);
  }
  const tar = platform === 'win32' ? windowsSystem32('tar.exe') : 'tar';
  const extraction = await run([tar, '-xf', archive, '-C', folder], {
    timeoutMs: UV_EXTRACT_TIMEOUT_MS,
  });
  if (extraction.code !== 0) {
    throw new Error(`documents: cannot extract uv: ${lastLines(extraction.stderr)}`);
  }
  await rm(archive);
  const inner = join(folder, `uv-${asset.target}`, name);
  if (await isFile(inner)) await rename(inner, program);
  if (!(await isFile(program))) throw new Error('documents: uv missing from its archive');
  if (platform !== 'win32') await chmod(program, 0o755);
  await writeFile(mark, pin.sha256);
  return program;
}
