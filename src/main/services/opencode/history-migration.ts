/**
 * Takes over what the user's own engine has kept so far. Its accounts stay behind: the engine of this
 * application gets its only key when it starts.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, open, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { copyLiveFolder } from './copy-live-folder.ts';
import type { HistoryCopy } from './history-copy-worker.ts';

const HISTORY = 'opencode.db';
const STAGING_PREFIX = '.opencode-copy-';
const ACCOUNT_FILES = ['auth.json', 'mcp-auth.json'];
/** Other builds of the engine have histories of their own, with accounts in them. */
const ANY_HISTORY = /^opencode.*\.db(-wal|-shm|-journal)?$/;

export function holdsHistory(folder: string): boolean {
  return existsSync(join(folder, HISTORY));
}

/** The target appears whole or not at all, also while another engine works in the shared folder. */
export async function migrateHistory(
  shared: string,
  target: string,
  log: (line: string) => void = () => {},
): Promise<void> {
  const parent = dirname(target);
  await removeUnfinishedCopies(parent);
  const staging = await mkdtemp(join(parent, STAGING_PREFIX));
  try {
    await copyLiveFolder(shared, staging, staysBehind);
    await copyHistory({ source: join(shared, HISTORY), copy: join(staging, HISTORY) });
    try {
      await rename(staging, target);
    } catch (error) {
      if (holdsHistory(target)) return;
      throw error;
    }
    log('engine: copied the session history into its own folder');
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
}

function staysBehind(name: string): boolean {
  return name === 'log' || ACCOUNT_FILES.includes(name) || ANY_HISTORY.test(name);
}

async function copyHistory(task: HistoryCopy): Promise<void> {
  const worker = new Worker(new URL('./history-copy-worker.ts', import.meta.url), {
    workerData: task,
  });
  await once(worker, 'exit');
  await using copy = await open(task.copy, 'r+');
  await copy.chmod(0o600);
  await copy.sync();
}

/** A copy that was killed may hold accounts still. */
async function removeUnfinishedCopies(parent: string): Promise<void> {
  const names = await readdir(parent);
  for (const name of names.filter(name => name.startsWith(STAGING_PREFIX))) {
    await rm(join(parent, name), { recursive: true, force: true });
  }
}
