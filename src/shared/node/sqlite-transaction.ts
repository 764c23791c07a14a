import type { DatabaseSync } from 'node:sqlite';

/**
 * Runs synchronous work in one transaction: all of its writes land, or none. The write lock is taken
 * at the start, so that work that has begun cannot lose it to another connection.
 */
export function sqliteTransaction<T>(connection: DatabaseSync, work: () => T): T {
  connection.exec('BEGIN IMMEDIATE');
  try {
    const result = work();
    connection.exec('COMMIT');
    return result;
  } catch (error) {
    rollBack(connection, error);
    throw error;
  }
}

/** After some failures, such as a full disk, SQLite has rolled back by itself. */
function rollBack(connection: DatabaseSync, reason: unknown): void {
  if (!connection.isTransaction) return;
  try {
    connection.exec('ROLLBACK');
  } catch (error) {
    throw new AggregateError([reason, error], 'sqlite-transaction-rollback-failed', {
      cause: error,
    });
  }
}
