/** Where what goes into the chats' work folders is put together, out of the agents' reach. */
import { lstat, mkdir, mkdtemp, realpath, rmdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isInside, pathCaseKey } from '../../files/paths.ts';

export interface Workspace {
  /** Holds the work folders of all chats: nothing may land outside. */
  readonly root: string;
  /** A folder beside it, made when it is first needed. */
  readonly staging: string;
  /** Whether the agents see a folder of this computer. */
  readonly isVisible: (folder: string) => boolean;
}

/**
 * Lets `use` work in a folder from which a rename leads to the destination. The boundary is the real
 * path of the workspace's root.
 */
export async function withWorkspaceStaging(
  { staging, isVisible }: Workspace,
  boundary: string,
  destination: string,
  use: (folder: string) => Promise<void>,
): Promise<void> {
  const parent = await realpath(dirname(staging));
  if (isInside(parent, boundary)) throw new Error('unsafe-workspace-staging');
  const volume = await volumeOf(destination);
  if ((await volumeOf(parent)) === volume) {
    const folder = await ownFolder(join(parent, basename(staging)));
    if ((await volumeOf(folder)) === volume) return use(folder);
  }
  // The work folders were moved to another disk: there is a place beside them.
  const beside = dirname(boundary);
  if (beside === boundary || (await volumeOf(beside)) !== volume) {
    throw new Error('workspace-staging-cross-device');
  }
  if (isVisible(beside)) throw new Error('unsafe-workspace-staging');
  const scratch = await mkdtemp(join(beside, '.tarn-workspace-'));
  try {
    await use(scratch);
  } finally {
    await rmdir(scratch).catch(() => {});
  }
}

async function ownFolder(path: string): Promise<string> {
  await mkdir(path, { recursive: true, mode: 0o700 });
  const isPlain = (await lstat(path)).isDirectory();
  if (!isPlain || pathCaseKey(await realpath(path)) !== pathCaseKey(path)) {
    throw new Error('unsafe-workspace-staging');
  }
  return path;
}

async function volumeOf(folder: string): Promise<number> {
  return (await stat(folder)).dev;
}
