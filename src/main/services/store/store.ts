import { join } from 'node:path';
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { messageOf } from '../../../shared/message-of.ts';
import { sqliteTransaction } from '../../../shared/node/sqlite-transaction.ts';
import { openProfileDatabase, openProfileDatabaseToRead } from './profile-database.ts';
import { StoredSettings } from './stored-settings.ts';

const DATABASE_FILE = 'verdal.sqlite';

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
      this.#database = openProfileDatabase(file);
    } catch (error) {
      throw new Error(`${messageOf(error)} (${file})`, { cause: error });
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
  try {
    using database = openProfileDatabaseToRead(join(profileFolder, fileName));
    const row = database?.prepare('SELECT value FROM settings WHERE key = ?').get(key);
    return row ? JSON.parse(String(row.value)) : fallback;
  } catch {
    return fallback;
  }
}
