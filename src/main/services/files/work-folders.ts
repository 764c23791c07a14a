/** The folder of its own that every chat has for what the agent makes. */
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { WorkFile, WorkFolderListing } from '../../../domain/files/file-listings.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { type HeldFolder, holdFolder, holdSubfolder } from './held-folder.ts';

/** Folders inside a project that its tools fill again by themselves. */
export const WORKSPACE_CACHE_NAMES = ['node_modules', '__pycache__', '.venv', 'venv', '.cache'];

const CHAT_FOLDER = /^[A-Za-z0-9_-]{1,64}$/;
/** Folders that tools fill again by themselves. */
export const TOOL_CACHES = [...WORKSPACE_CACHE_NAMES, '.npm', '.mypy_cache', '.pytest_cache'];
const SKIPPED = new Set([...TOOL_CACHES, '.git']);
const MAX_FILES = 300;
const MAX_DEPTH = 6;

export function workFolderPath(workRoot: string, chatId: string): string {
  if (!CHAT_FOLDER.test(chatId)) throw new Error('chat id is not a folder name');
  return join(workRoot, chatId);
}

/** The newest files first. A folder that is missing is an empty one. */
export async function listWorkFolder(path: string): Promise<WorkFolderListing> {
  const files: WorkFile[] = [];
  await using folder = await holdFolder(path).catch(tolerateMissing);
  const truncated = folder !== null && (await collectFiles(folder, '', 0, files));
  files.sort((one, other) => other.modifiedAt - one.modifiedAt || one.rel.localeCompare(other.rel));
  return { path, files, truncated };
}

/** True when it stopped because the listing is full. */
async function collectFiles(
  folder: HeldFolder,
  rel: string,
  depth: number,
  files: WorkFile[],
): Promise<boolean> {
  for (const entry of await readdir(folder.path, { withFileTypes: true })) {
    if (files.length >= MAX_FILES) return true;
    const { name } = entry;
    const below = `${rel}${name}`;
    if (entry.isDirectory()) {
      if (SKIPPED.has(name) || depth >= MAX_DEPTH) continue;
      // Folders go, and are closed to us or replaced by links, while an agent works.
      await using subfolder = await holdSubfolder({ folder, name }).catch(() => null);
      if (subfolder && (await collectFiles(subfolder, `${below}/`, depth + 1, files))) return true;
    } else if (entry.isFile()) {
      const file = await lstat(join(folder.path, name)).catch(() => null);
      if (!file?.isFile()) continue;
      const path = join(folder.place, name);
      files.push({ path, rel: below, size: file.size, modifiedAt: file.mtimeMs });
    }
  }
  return false;
}
