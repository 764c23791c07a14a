/** The folder of its own that every chat has for what the agent makes. */
import type { BigIntStats } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { WorkFile, WorkFolderListing } from '../../../domain/file-listings.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { WORKSPACE_CACHE_NAMES } from './cache-folders.ts';
import { FileAccessError } from './file-access.ts';
import { isSameFile } from './file-identity.ts';

const CHAT_FOLDER = /^[A-Za-z0-9_-]{1,64}$/;
const TOOL_CACHES = [...WORKSPACE_CACHE_NAMES, '.npm', '.mypy_cache', '.pytest_cache'];
const SKIPPED = new Set([...TOOL_CACHES, '.git']);
const MAX_FILES = 300;
const MAX_DEPTH = 6;

export function workFolderPath(workRoot: string, chatId: string): string {
  if (!CHAT_FOLDER.test(chatId)) throw new Error('chat id is not a folder name');
  return join(workRoot, chatId);
}

/** The newest files first. A folder that is missing is an empty one. */
export async function listWorkFolder(folder: string): Promise<WorkFolderListing> {
  const files: WorkFile[] = [];
  const truncated = await collectFiles(folder, '', 0, files);
  files.sort((one, other) => other.modifiedAt - one.modifiedAt || one.rel.localeCompare(other.rel));
  return { path: folder, files, truncated };
}

/** True when it stopped because the listing is full. */
async function collectFiles(
  folder: string,
  rel: string,
  depth: number,
  files: WorkFile[],
): Promise<boolean> {
  const before = files.length;
  const found = await lstat(folder, { bigint: true }).catch(tolerateMissing);
  if (!found) return false;
  if (!found.isDirectory()) throw new FileAccessError();
  const entries = await readdir(folder, { withFileTypes: true }).catch(tolerateMissing);
  if (!entries || !(await isStillThere(folder, found))) return false;
  let truncated = false;
  for (const entry of entries) {
    truncated ||= files.length >= MAX_FILES;
    if (truncated) break;
    const path = join(folder, entry.name);
    const below = `${rel}${entry.name}`;
    if (entry.isDirectory()) {
      if (SKIPPED.has(entry.name) || depth >= MAX_DEPTH) continue;
      truncated = await collectFiles(path, `${below}/`, depth + 1, files);
    } else if (entry.isFile()) {
      const file = await lstat(path).catch(() => null);
      if (file?.isFile()) {
        files.push({ path, rel: below, size: file.size, modifiedAt: file.mtimeMs });
      }
    }
  }
  if (await isStillThere(folder, found)) return truncated;
  files.length = before;
  return false;
}

/**
 * False when the folder has gone, as folders do while an agent works. One that was swapped for a
 * link would have shown what lies elsewhere: that is a failure.
 */
async function isStillThere(folder: string, found: BigIntStats): Promise<boolean> {
  const now = await lstat(folder, { bigint: true }).catch(tolerateMissing);
  // The number of a removed folder may already belong to a link.
  if (now && !(now.isDirectory() && isSameFile(now, found))) throw new FileAccessError();
  return now !== null;
}
