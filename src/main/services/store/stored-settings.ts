import { log } from '../log/log.ts';
import type { Atomic, StatementSource } from './statements.ts';

/** Start the keys of the collections that have a row for each item. */
export const QUEUE_ROW_PREFIX = 'messageQueue:';
export const HANDOFF_ROW_PREFIX = 'remoteScheduleHandoff:';
export const RECEIPT_ROW_PREFIX = 'remoteControlReceipt:';

/** Ends the keys under which texts that cannot be read are kept. */
export const UNREADABLE_SUFFIX = '#unreadable';

const READ = 'SELECT value FROM settings WHERE key = ?';
const WRITE = `INSERT INTO settings (key, value) VALUES (?, ?)
  ON CONFLICT (key) DO UPDATE SET value = excluded.value`;
const DELETE = 'DELETE FROM settings WHERE key = ?';
const KEYS = 'SELECT key FROM settings WHERE substr(key, 1, length(?1)) = ?1';
/** Both stay inside SQLite, so that damaged text is compared and kept byte for byte. */
const COMPARE_COPY = `SELECT copy.value = original.value AS same
  FROM settings AS original LEFT JOIN settings AS copy ON copy.key = ?
  WHERE original.key = ?`;
const COPY = 'INSERT INTO settings (key, value) SELECT ?, value FROM settings WHERE key = ?';

/**
 * The settings rows of a profile: one JSON value for each key. A value that cannot be read counts as
 * missing, but its text is never lost: a recovery copy is made before anything replaces it.
 */
export class StoredSettings {
  readonly #statement: StatementSource;
  readonly #atomic: Atomic;
  readonly #reported = new Set<string>();

  constructor(statement: StatementSource, atomic: Atomic) {
    this.#statement = statement;
    this.#atomic = atomic;
  }

  getSetting(key: string, fallback: unknown): unknown {
    const text = this.#read(key);
    if (text === undefined) return fallback;
    try {
      return parseSetting(key, text);
    } catch {
      this.#reportUnreadable(key);
      return fallback;
    }
  }

  setSetting(key: string, value: unknown): void {
    const text = JSON.stringify(value);
    this.#atomic(() => {
      if (this.#holdsUnreadable(key)) this.quarantineSetting(key);
      this.#statement(WRITE).run(key, text);
    });
  }

  deleteSetting(key: string): void {
    this.#statement(DELETE).run(key);
  }

  /** Copies the row's text to the first recovery key that is free, unless one holds it already. */
  quarantineSetting(key: string): void {
    for (let number = 1; ; number += 1) {
      const copyKey = `${key}${number === 1 ? '' : `#${number}`}${UNREADABLE_SUFFIX}`;
      const copy = this.#statement(COMPARE_COPY).get(copyKey, key);
      if (!copy || copy.same === 1) return;
      if (copy.same === null) {
        this.#statement(COPY).run(copyKey, key);
        return;
      }
    }
  }

  settingKeys(prefix: string): string[] {
    return this.#statement(KEYS)
      .all(prefix)
      .map(row => String(row.key));
  }

  #read(key: string): string | undefined {
    const row = this.#statement(READ).get(key);
    return row && String(row.value);
  }

  #holdsUnreadable(key: string): boolean {
    const text = this.#read(key);
    if (text === undefined) return false;
    try {
      parseSetting(key, text);
      return false;
    } catch {
      return true;
    }
  }

  #reportUnreadable(key: string): void {
    if (this.#reported.has(key)) return;
    this.#reported.add(key);
    log(
      `setting "${key}" cannot be read; using the default and keeping a recovery copy on replacement`,
    );
  }
}

function parseSetting(key: string, text: string): unknown {
  const value: unknown = JSON.parse(text);
  const isDocument = typeof value === 'object' && value !== null && !Array.isArray(value);
  if (key === 'settings' && !isDocument) throw new Error('Expected a settings document');
  return value;
}
