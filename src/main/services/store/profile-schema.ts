/**
 * The tables of a profile's database. Every list runs at every open, so a later table or index comes
 * in a further list at the end and existing tables are never altered: that is all there is to upgrade.
 */
import type { DatabaseSync } from 'node:sqlite';

const BASE_SCHEMA = [
  'PRAGMA journal_mode = WAL',
  `CREATE TABLE IF NOT EXISTS settings (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL
  )`,
  `CREATE TABLE IF NOT EXISTS chats (
    id TEXT PRIMARY KEY,
    session_id TEXT,
    updated_at INTEGER NOT NULL,
    doc TEXT NOT NULL
  )`,
  'CREATE INDEX IF NOT EXISTS chats_updated ON chats (updated_at DESC)',
  `CREATE TABLE IF NOT EXISTS messages (
    chat_id TEXT NOT NULL,
    id TEXT NOT NULL,
    position INTEGER NOT NULL,
    doc TEXT NOT NULL,
    PRIMARY KEY (chat_id, id)
  )`,
  'CREATE INDEX IF NOT EXISTS messages_chat ON messages (chat_id, position)',
  `CREATE TABLE IF NOT EXISTS usage (
    chat_id TEXT NOT NULL,
    at INTEGER NOT NULL,
    doc TEXT NOT NULL
  )`,
  'CREATE INDEX IF NOT EXISTS usage_chat ON usage (chat_id, at)',
  `CREATE TABLE IF NOT EXISTS subagents (
    chat_id TEXT NOT NULL,
    id TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    doc TEXT NOT NULL,
    PRIMARY KEY (chat_id, id)
  )`,
];

const SCHEMA_0019 = [
  `CREATE TABLE IF NOT EXISTS scheduled_tasks (
    id TEXT PRIMARY KEY,
    updated_at INTEGER NOT NULL,
    doc TEXT NOT NULL
  )`,
  `CREATE TABLE IF NOT EXISTS messages_search (
    chat_id TEXT NOT NULL,
    id TEXT NOT NULL,
    role TEXT NOT NULL,
    position INTEGER NOT NULL,
    text TEXT NOT NULL,
    PRIMARY KEY (chat_id, id)
  )`,
  'CREATE INDEX IF NOT EXISTS messages_search_chat ON messages_search (chat_id, position)',
];

const SCHEMA_0037 = [
  `CREATE TABLE IF NOT EXISTS decisions (
    id TEXT PRIMARY KEY,
    chat_id TEXT NOT NULL,
    ended_at INTEGER NOT NULL,
    doc TEXT NOT NULL
  )`,
  'CREATE INDEX IF NOT EXISTS decisions_ended ON decisions (ended_at DESC)',
];

export function ensureSchema(database: DatabaseSync): void {
  database.exec(BASE_SCHEMA.join(';\n'));
  for (const statement of [...SCHEMA_0019, ...SCHEMA_0037]) database.exec(statement);
}
