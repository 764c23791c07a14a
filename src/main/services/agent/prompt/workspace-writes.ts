/**
 * Writes into the work folders of the chats, in which agents write at the same moment. Every folder
 * on the way is held, so that no link that takes its place leads a write elsewhere.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, readlinkSync, realpathSync, renameSync, writeFileSync } from 'node:fs';
import { lstat, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import { atomicTemporaryOf } from '../../../../shared/node/atomic-write.ts';
import { codeOf, tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { othersTurn } from '../../../../shared/node/turns.ts';
import { removeTree } from '../../files/copy-tree.ts';
import {
  type HeldEntry,
  type HeldFolder,
  heldPath,
  holdFolder,
  holdSubfolder,
} from '../../files/held-folder.ts';
import { isInside } from '../../files/paths.ts';
import type { SkillFile } from '../agent-options.ts';
import { type Workspace, withWorkspaceStaging } from './workspace-staging.ts';

const SKILLS_LEAD_OUT = 'the skills folder leads outside the work folder';
const ATTACHMENTS_LEAD_OUT = 'the attachments folder leads outside the work folder';

const WRITTEN_AT_ONCE = 1024 ** 2;

/**
 * The folder that the parts name below a chat's then holds these files and nothing else; without
 * files it is gone. What stands in its way is removed, a link without what it leads to.
 */
export async function replaceDirInside(
  workspace: Workspace,
  chatFolder: string,
  parts: readonly string[],
  files: readonly SkillFile[],
): Promise<void> {
  const boundary = await realpath(workspace.root);
  const place = await realpath(chatFolder);
  if (!isInside(place, boundary)) throw new Error(SKILLS_LEAD_OUT);
  await using chat = await holdFolder(place);
  const enter = (entry: HeldEntry) => plainSubfolder(entry, boundary, files.length > 0);
  await inSubfolder(chat, parts.slice(0, -1), enter, async folder => {
    const target = { folder, name: parts.at(-1) ?? '' };
    if (files.length === 0) return removeAside(target, boundary);
    await withWorkspaceStaging(workspace, boundary, folder.path, async staging => {
      const built = await mkdtemp(join(staging, 'skills-'));
      try {
        await writeFiles(built, files);
        await removeAside(target, boundary);
        assertInside(folder, boundary, SKILLS_LEAD_OUT);
        renameSync(built, heldPath(target));
      } finally {
        await rm(built, { recursive: true, force: true });
      }
    });
    const moved = 'the skills folder was moved out of the work folder while it was placed';
    assertStillInside(folder, boundary, moved);
  });
}

/** The target lies in the workspace. Folders on the way to it are made. */
export async function writeInside(
  workspace: Workspace,
  target: string,
  data: Uint8Array,
): Promise<void> {
  const boundary = await realpath(workspace.root);
  await using root = await holdFolder(boundary);
  const parts = relative(workspace.root, dirname(target)).split(sep);
  const enter = (entry: HeldEntry) => subfolderInside(entry, boundary);
  await inSubfolder(root, parts, enter, async folder => {
    await withWorkspaceStaging(workspace, boundary, folder.path, async staging => {
      const temporary = atomicTemporaryOf(join(staging, '.tarn-attachment'));
      try {
        await writeFile(temporary, data, { flag: 'wx' });
        assertInside(folder, boundary, ATTACHMENTS_LEAD_OUT);
        renameSync(temporary, heldPath({ folder, name: basename(target) }));
      } catch (error) {
        await rm(temporary, { force: true }).catch(() => {});
        throw error;
      }
    });
    const moved =
      'the attachments folder was moved out of the work folder while the file was placed';
    assertStillInside(folder, boundary, moved);
  });
}

/** Removes a file, a folder or a link. First it gets another name: its own is free at once. */
async function removeAside(entry: HeldEntry, boundary: string): Promise<void> {
  const { folder } = entry;
  const aside = { folder, name: `.tarn-old-${randomBytes(8).toString('hex')}` };
  assertInside(folder, boundary, SKILLS_LEAD_OUT);
  try {
    renameSync(heldPath(entry), heldPath(aside));
  } catch (error) {
    return void tolerateMissing(error);
  }
  const place = placeOf(folder);
  const isThere = await lstat(heldPath(aside)).catch(() => null);
  if (place === null || !isInside(place, boundary) || !isThere) {
    const where = place === null ? '' : ` (renamed aside in ${place})`;
    throw new Error(`the skills folder moved while it was replaced${where}`);
  }
  await removeTree(aside);
}

type Enter = (entry: HeldEntry) => Promise<HeldFolder | null>;

/** Does nothing when `enter` finds no folder on the way. */
async function inSubfolder(
  folder: HeldFolder,
  [name, ...rest]: readonly string[],
  enter: Enter,
  work: (folder: HeldFolder) => Promise<void>,
): Promise<void> {
  if (name === undefined) return work(folder);
  await using next = await enter({ folder, name });
  if (next) await inSubfolder(next, rest, enter, work);
}

async function plainSubfolder(
  entry: HeldEntry,
  boundary: string,
  create: boolean,
): Promise<HeldFolder | null> {
  const found = await lstat(heldPath(entry)).catch(tolerateMissing);
  if (!found?.isDirectory()) {
    if (found) await removeAside(entry, boundary);
    if (!create) return null;
    makeFolder(entry, boundary, SKILLS_LEAD_OUT);
  }
  return holdSubfolder(entry);
}

/** A link may stand for a folder, as long as that lies inside as well. */
async function subfolderInside(entry: HeldEntry, boundary: string): Promise<HeldFolder> {
  makeFolder(entry, boundary, ATTACHMENTS_LEAD_OUT);
  const place = await realpath(heldPath(entry));
  if (!isInside(place, boundary)) throw new Error(ATTACHMENTS_LEAD_OUT);
  return holdFolder(place);
}

function makeFolder(entry: HeldEntry, boundary: string, refusal: string): void {
  assertInside(entry.folder, boundary, refusal);
  try {
    mkdirSync(heldPath(entry));
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error;
  }
}

/** Stands right before each change that relies on it: nothing may happen in between. */
function assertInside(folder: HeldFolder, boundary: string, refusal: string): void {
  const place = placeOf(folder);
  if (place === null || !isInside(place, boundary)) throw new Error(refusal);
}

function assertStillInside(folder: HeldFolder, boundary: string, refusal: string): void {
  const place = placeOf(folder);
  if (place !== null && isInside(place, boundary)) return;
  throw new Error(place === null ? refusal : `${refusal} (to ${place})`);
}

/** Where the folder is by now. */
function placeOf({ path }: HeldFolder): string | null {
  try {
    return process.platform === 'linux' ? readlinkSync(path) : realpathSync.native(path);
  } catch {
    return null;
  }
}

/** Leaves out what would climb out of the folder. */
async function writeFiles(folder: string, files: readonly SkillFile[]): Promise<void> {
  const made = new Set<string>();
  for (const { path, data } of files) {
    const target = join(folder, ...path.split('/'));
    if (!isInside(target, folder)) continue;
    await othersTurn();
    const parent = dirname(target);
    if (!made.has(parent)) mkdirSync(parent, { recursive: true });
    made.add(parent);
    if (data.length > WRITTEN_AT_ONCE) await writeFile(target, data, { flag: 'wx' });
    else writeFileSync(target, data, { flag: 'wx' });
  }
}
