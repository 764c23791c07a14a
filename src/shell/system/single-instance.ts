/** Lets one process at a time work on a folder, and tells it when another one wanted to. */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as pause } from 'node:timers/promises';
import { callFolder, listenInFolder } from './folder-socket.ts';

export interface HeldFolder {
  release(): Promise<void>;
}

const DATABASE_IS_LOCKED = 5;
/** A holder that has just begun, or is about to end, cannot be reached for a moment. */
const HOLDER_LIMIT_MS = 5000;
const RETRY_MS = 50;

/** Null when another process holds the folder; that one has then heard of this start. */
export async function holdFolder(
  folder: string,
  onSecondStart: () => void,
): Promise<HeldFolder | null> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const deadline = Date.now() + HOLDER_LIMIT_MS;
  while (Date.now() < deadline) {
    const lock = takeLock(join(folder, 'instance.lock'));
    if (lock !== null) return await hold(folder, lock, onSecondStart);
    if (await callFolder(folder)) return null;
    await pause(RETRY_MS);
  }
  return null;
}

/**
 * The operating system takes SQLite's lock back when its process ends, however it ends, so none is
 * ever left behind. Nothing is written to the file.
 */
function takeLock(file: string): DatabaseSync | null {
  const lock = new DatabaseSync(file);
  try {
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN IMMEDIATE');
    return lock;
  } catch (error) {
    lock.close();
    if (error instanceof Error && 'errcode' in error && error.errcode === DATABASE_IS_LOCKED) {
      return null;
    }
    throw error;
  }
}

async function hold(
  folder: string,
  lock: DatabaseSync,
  onSecondStart: () => void,
): Promise<HeldFolder> {
  try {
    const stopListening = await listenInFolder(folder, onSecondStart);
    return {
      release: async () => {
        stopListening();
        lock.close();
      },
    };
  } catch (error) {
    lock.close();
    throw error;
  }
}
