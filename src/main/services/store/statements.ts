/** What the store gives its repositories to work with, and how they read what they wrote. */
import type { SQLOutputValue, StatementSync } from 'node:sqlite';

/** Gives the prepared statement of a SQL text. */
export type StatementSource = (sql: string) => StatementSync;
/** Runs synchronous work as one transaction, or as part of the one that runs. */
export type Atomic = <T>(operation: () => T) => T;

export type Row = Readonly<Record<string, SQLOutputValue>>;

/** The record in the column `doc`. Only this store writes there, so it is given back as it was taken. */
export function recordIn<T>(row: Row): T {
  return JSON.parse(String(row.doc));
}
