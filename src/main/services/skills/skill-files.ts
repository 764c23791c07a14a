/**
 * Reads the folders of skills. Agents and other programs may write there at the same time: whatever
 * is a link, or changes while it is read, is refused.
 */
import { type BigIntStats, constants } from 'node:fs';
import { lstat, open, readdir, realpath } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { readSizedFile } from '../files/guarded-open.ts';

export const SKILL_DEPTH_MAX = 8;
export const SKILL_WALK_FILES_MAX = 50_000;
export const SKILL_WALK_BYTES_MAX = 512 * 1024 ** 2;
/** Four for each character that instructions may have. */
const SKILL_FILE_BYTES_MAX = 256_000;

export interface WalkedFile {
  /** In the skill, with "/" between folders. */
  readonly path: string;
  readonly file: string;
  readonly stat: BigIntStats;
}

export interface SkillWalk {
  readonly files: readonly WalkedFile[];
  readonly bytes: number;
  readonly tooDeep: boolean;
  readonly tooLarge: boolean;
}

/** Finds all files but hidden ones and links, and gives up on what is no skill any more. */
export async function walkSkill(folder: string): Promise<SkillWalk> {
  const files: WalkedFile[] = [];
  const walk = { bytes: 0, entries: 0, tooDeep: false, tooLarge: false };
  await visit(await realpath(folder), '', 0);
  return { files, bytes: walk.bytes, tooDeep: walk.tooDeep, tooLarge: walk.tooLarge };

  async function visit(place: string, path: string, depth: number): Promise<void> {
    walk.tooDeep ||= depth > SKILL_DEPTH_MAX;
    if (walk.tooDeep || walk.tooLarge) return;
    await assertOwnPlace(place);
    const entries = await readdir(place, { withFileTypes: true });
    walk.entries += entries.length;
    walk.tooLarge = walk.entries > SKILL_WALK_FILES_MAX;
    for (const entry of entries.toSorted((a, b) => a.name.localeCompare(b.name))) {
      if (walk.tooDeep || walk.tooLarge) return;
      if (entry.name.startsWith('.')) continue;
      const file = join(place, entry.name);
      if (entry.isDirectory()) await visit(file, `${path}${entry.name}/`, depth + 1);
      if (!entry.isFile()) continue;
      const stat = await lstat(file, { bigint: true });
      if (!isSingleFile(stat)) throw new Error('skill-export-file-changed');
      walk.bytes += Number(stat.size);
      files.push({ path: path + entry.name, file, stat });
      walk.tooLarge = files.length > SKILL_WALK_FILES_MAX || walk.bytes > SKILL_WALK_BYTES_MAX;
    }
  }
}

/** The file as it was when its status was taken, or nothing of it. */
export async function readBounded(
  file: string,
  limit: number,
  expected?: BigIntStats,
): Promise<Buffer> {
  const before = expected ?? (await lstat(file, { bigint: true }));
  if (!isSingleFile(before) || before.size > limit) throw new Error('skill-export-too-large');
  await assertOwnPlace(dirname(file));
  const { O_RDONLY, O_NOFOLLOW = 0, O_NONBLOCK = 0 } = constants;
  await using handle = await open(file, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  const opened = await handle.stat({ bigint: true });
  const isSame = isSingleFile(opened) && opened.ino === before.ino && opened.dev === before.dev;
  const bytes =
    isSame && opened.size === before.size ? await readSizedFile(handle, opened.size) : null;
  const after = await handle.stat({ bigint: true });
  const isUntouched = after.size === opened.size && after.mtimeNs === opened.mtimeNs;
  if (!bytes || !isUntouched || after.nlink !== 1n) throw new Error('skill-export-file-changed');
  return bytes;
}

/** Null when the skill has no instructions that could be read. */
export async function readSkillFile(file: string): Promise<string | null> {
  const stat = await lstat(file, { bigint: true }).catch(tolerateMissing);
  if (!stat?.isFile() || stat.size > SKILL_FILE_BYTES_MAX) return null;
  const place = join(await realpath(dirname(file)), 'SKILL.md');
  return (await readBounded(place, SKILL_FILE_BYTES_MAX, stat)).toString();
}

export async function isRealFolder(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => null))?.isDirectory() ?? false;
}

export function isSingleFile(stat: BigIntStats): boolean {
  return stat.isFile() && stat.nlink === 1n;
}

/** Fails for a folder that is reached through a link. */
export async function assertOwnPlace(folder: string): Promise<void> {
  if ((await realpath(folder)) !== folder) throw new Error('skill-export-path-invalid');
}
