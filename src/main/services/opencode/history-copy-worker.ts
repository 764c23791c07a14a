/**
 * Copies an engine's history while that engine may write it, and takes the credentials out of the
 * copy. It runs in a thread of its own: SQLite holds up whoever calls it, and histories grow large.
 */
import { DatabaseSync } from 'node:sqlite';
import { workerData } from 'node:worker_threads';

export interface HistoryCopy {
  readonly source: string;
  readonly copy: string;
}

const CREDENTIAL_TABLES = ['credential', 'account', 'control_account', 'session_share'];
/** Milliseconds for the other engine to finish what it is writing. */
const PATIENCE = { timeout: 10_000 };

const { source, copy }: HistoryCopy = workerData;
copyContents();
forgetCredentials();

/** Copies what is there, not the file: rows that were deleted earlier would still be readable in it. */
function copyContents(): void {
  using history = new DatabaseSync(source, { ...PATIENCE, readOnly: true });
  history.prepare('VACUUM INTO ?').run(copy);
}

function forgetCredentials(): void {
  using history = new DatabaseSync(copy);
  // Overwrites with zeros what it deletes.
  history.exec('PRAGMA secure_delete = ON');
  const tables = history.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all();
  for (const table of CREDENTIAL_TABLES) {
    if (tables.some(({ name }) => name === table)) history.exec(`DELETE FROM ${table}`);
  }
}
