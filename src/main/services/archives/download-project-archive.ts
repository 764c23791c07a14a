/** Brings a server's project to a user who has no folder here: as one file to save. */
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { zipFolder } from './zip-folder.ts';

/** What a download adds to the name of its folder. */
const DOWNLOAD_MARK = /-download-[^-]*$/;

export interface ProjectArchiveDeps {
  /** The project lies there while it is packed. */
  readonly scratchFolder: string;
  /** Answers the project's own folder inside the given one. */
  readonly download: (parent: string) => Promise<string>;
  /** Null when the user chose no file. */
  readonly saveDialog: (name: string) => Promise<string | null>;
  readonly saved?: ((target: string) => Promise<void>) | undefined;
}

/** Answers whether the user saved it. */
export async function downloadProjectArchive(deps: ProjectArchiveDeps): Promise<boolean> {
  const { scratchFolder, download, saveDialog, saved } = deps;
  await mkdir(scratchFolder, { recursive: true, mode: 0o700 });
  const parent = await mkdtemp(join(scratchFolder, 'project-'));
  try {
    const folder = await download(parent);
    const name = basename(folder).replace(DOWNLOAD_MARK, '') || 'project';
    const target = await saveDialog(`${name}.zip`);
    if (target === null) return false;
    await zipFolder(folder, target);
    await saved?.(target);
    return true;
  } finally {
    await rm(parent, { recursive: true, force: true });
  }
}
