/**
 * Reads the folders of skills. Agents and other programs may write there at the same time: whatever
 * is a link, or changes while it is read, is refused.
 */
import {
  type BigIntStats,
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readdirSync,
  readSync,
  realpathSync,
} from 'node:fs';
import { lstat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { othersTurn } from '../../../shared/node/turns.ts';
import { SKILL_FILE } from '../../../shared/skill-schema.ts';

export const SKILL_DEPTH_MAX = 8;
export const SKILL_WALK_FILES_MAX = 50_000;
export const SKILL_WALK_BYTES_MAX = 512 * 1024 ** 2;
/** Four for each character that instructions may have. */
const SKILL_FILE_BYTES_MAX = 256_000;
const READ_AT_ONCE = 1024 ** 2;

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
  await visit(realpathSync.native(folder), '', 0);
  return { files, bytes: walk.bytes, tooDeep: walk.tooDeep, tooLarge: walk.tooLarge };

  async function visit(place: string, path: string, depth: number): Promise<void> {
    walk.tooDeep ||= depth > SKILL_DEPTH_MAX;
    if (walk.tooDeep || walk.tooLarge) return;
    await othersTurn();
    assertOwnPlace(place);
    const entries = readdirSync(place, { withFileTypes: true });
    walk.entries += entries.length;
    walk.tooLarge = walk.entries > SKILL_WALK_FILES_MAX;
    for (const entry of entries.toSorted((a, b) => a.name.localeCompare(b.name))) {
      if (walk.tooDeep || walk.tooLarge) return;
      if (entry.name.startsWith('.')) continue;
      const file = join(place, entry.name);
      if (entry.isDirectory()) await visit(file, `${path}${entry.name}/`, depth + 1);
      if (!entry.isFile()) continue;
      await othersTurn();
      const stat = lstatSync(file, { bigint: true });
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
  await othersTurn();
  const before = expected ?? lstatSync(file, { bigint: true });
  if (!isSingleFile(before) || before.size > limit) throw new Error('skill-export-too-large');
  assertOwnPlace(dirname(file));
  const { O_RDONLY, O_NOFOLLOW = 0, O_NONBLOCK = 0 } = constants;
  const opened = openSync(file, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  try {
    const stat = fstatSync(opened, { bigint: true });
    const isSame = isSingleFile(stat) && stat.ino === before.ino && stat.dev === before.dev;
    const bytes = isSame && stat.size === before.size ? await readAll(opened, stat.size) : null;
    const after = fstatSync(opened, { bigint: true });
    const isUntouched = after.size === stat.size && after.mtimeNs === stat.mtimeNs;
    if (!bytes || !isUntouched || after.nlink !== 1n) throw new Error('skill-export-file-changed');
    return bytes;
  } finally {
    closeSync(opened);
  }
}

/** Null when the file no longer has the size. */
async function readAll(file: number, size: bigint): Promise<Buffer | null> {
  const room = Buffer.allocUnsafe(Number(size) + 1);
  let filled = 0;
  while (filled < room.length) {
    const read = readSync(file, room, filled, Math.min(room.length - filled, READ_AT_ONCE), filled);
    if (read === 0) break;
    filled += read;
    await othersTurn();
  }
  return filled === Number(size) ? room.subarray(0, filled) : null;
}

/** Null when the skill has no instructions that could be read. */
export async function readSkillFile(file: string): Promise<string | null> {
  await othersTurn();
  const stat = lstatSync(file, { bigint: true, throwIfNoEntry: false });
  if (!stat?.isFile() || stat.size > SKILL_FILE_BYTES_MAX) return null;
  const place = join(realpathSync.native(dirname(file)), SKILL_FILE);
  return (await readBounded(place, SKILL_FILE_BYTES_MAX, stat)).toString();
}

export async function isRealFolder(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => null))?.isDirectory() ?? false;
}

export function isSingleFile(stat: BigIntStats): boolean {
  return stat.isFile() && stat.nlink === 1n;
}

/** Fails for a folder that is reached through a link. */
export function assertOwnPlace(folder: string): void {
  if (realpathSync.native(folder) !== folder) throw new Error('skill-export-path-invalid');
}
