/**
 * Two ways to the same results: the newest chats first, each with its earliest matches. The quick way
 * stops as soon as it has enough and gives up when that takes too long; the other reads everything.
 */
import { SEARCH_HITS_PER_CHAT, SEARCH_RESULTS_MAX } from '../../../domain/search/message-search.ts';
import type { Row, StatementSource } from './statements.ts';

/**
 * Rows that the quick way reads at most: a few milliseconds, and enough for a word that stands in one
 * of forty messages, whether the newest chats are long or short.
 */
const QUICK_ROWS_MAX = 2000;

const LISTED = `coalesce(doc ->> '$.archivedAt', 0) = 0 AND coalesce(doc ->> '$.deletedAt', 0) = 0`;
/** The position from which an undo hides the chat's messages; infinity when nothing is hidden. */
const HIDDEN_FROM = `coalesce((
    SELECT position FROM messages
    WHERE messages.chat_id = chats.id AND messages.id = chats.doc ->> '$.revertedFrom'
  ), 9e999)`;
const MATCHES = `text LIKE ?1 ESCAPE '\\'`;

const NEWEST_CHATS = `SELECT id, ${HIDDEN_FROM} AS hidden_from FROM chats
  WHERE ${LISTED} ORDER BY updated_at DESC, rowid DESC`;
const CHAT_MESSAGES = `SELECT chat_id, id, role, CASE WHEN ${MATCHES} THEN text END AS text
  FROM messages_search WHERE chat_id = ?2 AND position < ?3 ORDER BY position`;

/**
 * Reads the texts in the order in which they lie on the disk, and looks only at the chats of those
 * that match.
 */
const ALL_CHATS = `WITH
  matches AS MATERIALIZED (
    SELECT rowid AS match, chat_id, position FROM messages_search NOT INDEXED WHERE ${MATCHES}
  ),
  visible AS MATERIALIZED (
    SELECT id, updated_at, rowid AS added, ${HIDDEN_FROM} AS hidden_from FROM chats
    WHERE id IN (SELECT chat_id FROM matches) AND ${LISTED}
  ),
  numbered AS (
    SELECT match, updated_at, added,
      row_number() OVER (PARTITION BY chat_id ORDER BY position) AS number
    FROM matches JOIN visible ON visible.id = chat_id WHERE position < hidden_from
  )
  SELECT chat_id, id, role, text
  FROM numbered CROSS JOIN messages_search ON messages_search.rowid = match
  WHERE number <= ${SEARCH_HITS_PER_CHAT}
  ORDER BY updated_at DESC, added DESC, number LIMIT ${SEARCH_RESULTS_MAX}`;

/** Undefined when it gave up. */
export function searchNewestChats(
  prepare: StatementSource,
  pattern: string,
  rowsMax = QUICK_ROWS_MAX,
): Row[] | undefined {
  const found: Row[] = [];
  const messages = prepare(CHAT_MESSAGES);
  let rows = 0;
  for (const chat of prepare(NEWEST_CHATS).iterate()) {
    let hits = 0;
    const hiddenFrom = Number(chat.hidden_from);
    for (const message of messages.iterate(pattern, String(chat.id), hiddenFrom)) {
      rows += 1;
      if (rows > rowsMax) return undefined;
      if (message.text === null) continue;
      found.push(message);
      if (found.length === SEARCH_RESULTS_MAX) return found;
      hits += 1;
      if (hits === SEARCH_HITS_PER_CHAT) break;
    }
  }
  return found;
}

export function searchAllChats(prepare: StatementSource, pattern: string): Row[] {
  return prepare(ALL_CHATS).all(pattern);
}
