/** Opens the database file of a profile, and refuses where its data would be lost or not be kept. */
import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  existsSync,
  mkdirSync,
  openSync,
  statSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { ensureSchema } from './profile-schema.ts';

/** Another process, such as a backup or the one that just restarts, may hold the file for a moment. */
const BUSY_TIMEOUT_MS = 5000;

/** Makes the folder and the file when they are missing. */
export function openProfileDatabase(file: string): DatabaseSync {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  refuseLostDatabase(file);
  // SQLite would open a file that it cannot write, and every later write would fail.
  if (existsSync(file)) accessSync(file, constants.R_OK | constants.W_OK);
  else createPrivately(file);
  const database = new DatabaseSync(file, { timeout: BUSY_TIMEOUT_MS });
  try {
    ensureSchema(database);
  } catch (error) {
    database.close();
    throw error;
  }
  makePrivate(file);
  return database;
}

/** Undefined when there is nothing to read yet. */
export function openProfileDatabaseToRead(file: string): DatabaseSync | undefined {
  if (sizeOf(file) === 0) return undefined;
  return new DatabaseSync(file, { readOnly: true, timeout: BUSY_TIMEOUT_MS });
}

/**
 * A log without its database means that the database was removed or emptied. SQLite would begin a new
 * one and delete the log, which the old one needs to be whole if it comes back.
 */
function refuseLostDatabase(file: string): void {
  const log = `${file}-wal`;
  if (sizeOf(file) === 0 && sizeOf(log) > 0) {
    throw new Error(`the profile database is missing while its changes are still there: ${log}`);
  }
}

/** SQLite gives its other files the mode of this one, so nobody else can read them even at first. */
function createPrivately(file: string): void {
  closeSync(openSync(file, 'a', 0o600));
}

/** For files from a copy or a backup. Some file systems know no modes: that must not stop a start. */
function makePrivate(file: string): void {
  try {
    for (const suffix of ['', '-wal', '-shm']) chmodSync(file + suffix, 0o600);
  } catch {}
}

/** 0 also when there is no such file. */
function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}
