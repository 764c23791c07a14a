import { chmodSync, closeSync, mkdirSync, openSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync, type StatementSync } from 'node:sqlite';
import { sqliteTransaction } from '../../shared/node/sqlite-transaction.ts';
import { log } from './log.ts';
import { ensureSchema } from './profile-schema.ts';
import { StoredSettings } from './stored-settings.ts';

const DATABASE_FILE = 'verdal.sqlite';
/** Another process, such as a backup or the one that just restarts, may hold the file for a moment. */
const BUSY_TIMEOUT_MS = 5000;

/** The database of one profile: everything that a profile keeps for good goes through it. */
export class Store {
  readonly #database: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();
  readonly #settings: StoredSettings;
  #transactionDepth = 0;

  /** Opens the profile's database or makes a new one; fails when it cannot be trusted to keep data. */
  constructor(profileFolder: string, fileName = DATABASE_FILE) {
    const file = join(profileFolder, fileName);
    try {
      this.#database = openDatabase(profileFolder, file);
    } catch (error) {
      log(`store: cannot open ${file}: ${error instanceof Error ? error.message : error}`);
      throw error;
    }
    this.#settings = new StoredSettings(
      sql => this.#statement(sql),
      operation => this.atomic(operation),
    );
  }

  /**
   * Runs synchronous work whose writes must land together. Inside another call it joins that one's
   * transaction: a failure that the outer operation handles undoes nothing.
   */
  atomic<T>(operation: () => T): T {
    if (this.#transactionDepth > 0) return operation();
    this.#transactionDepth = 1;
    try {
      return sqliteTransaction(this.#database, operation);
    } finally {
      this.#transactionDepth = 0;
    }
  }

  /** The JSON value of a settings row; the fallback when there is none that can be read. */
  getSetting(key: string, fallback: unknown): unknown {
    return this.#settings.getSetting(key, fallback);
  }

  setSetting(key: string, value: unknown): void {
    this.#settings.setSetting(key, value);
  }

  deleteSetting(key: string): void {
    this.#settings.deleteSetting(key);
  }

  /** Keeps a recovery copy of the row's text, whatever becomes of the row. */
  quarantineSetting(key: string): void {
    this.#settings.quarantineSetting(key);
  }

  /** Every key that begins with the prefix, in no certain order. */
  settingKeys(prefix: string): string[] {
    return this.#settings.settingKeys(prefix);
  }

  close(): void {
    this.#statements.clear();
    this.#database.close();
  }

  /** Every fixed query is prepared once; one that is iterated row by row must not be shared so. */
  #statement(sql: string): StatementSync {
    if (this.#transactionDepth > 0 && !this.#database.isTransaction) {
      // A full disk, for one, ends a transaction; what followed would land without what came before.
      throw new Error('store-transaction-ended');
    }
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#database.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }
}

/**
 * Reads one settings row of a profile without opening its store, as is needed before there is one.
 * Whatever goes wrong gives the fallback: the store will tell the reason when it opens.
 */
export function peekSetting(
  profileFolder: string,
  key: string,
  fallback: unknown,
  fileName = DATABASE_FILE,
): unknown {
  const file = join(profileFolder, fileName);
  try {
    if (sizeOf(file) === 0) return fallback;
    using database = new DatabaseSync(file, { readOnly: true, timeout: BUSY_TIMEOUT_MS });
    const row = database.prepare('SELECT value FROM settings WHERE key = ?').get(key);
    return row ? JSON.parse(String(row.value)) : fallback;
  } catch {
    return fallback;
  }
}

function openDatabase(profileFolder: string, file: string): DatabaseSync {
  mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
  refuseLostDatabase(file);
  createPrivately(file);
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

/**
 * A log without its database means that the database was removed or emptied. SQLite would begin a new
 * one and delete the log, which the old one needs to be whole if it comes back.
 */
function refuseLostDatabase(file: string): void {
  if (sizeOf(file) === 0 && sizeOf(`${file}-wal`) > 0) {
    throw new Error(
      `the profile database is missing while its changes are still there: ${file}-wal`,
    );
  }
}

/** SQLite gives its other files the mode of this one, so nobody else can read them even at first. */
function createPrivately(file: string): void {
  try {
    closeSync(openSync(file, 'wx', 0o600));
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && error.code === 'EEXIST')) throw error;
  }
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
