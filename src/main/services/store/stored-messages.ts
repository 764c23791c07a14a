import type { AssistantMessage, MessageRecord } from '../../../domain/chats/chat-records.ts';
import type { MessageSearchHit } from '../../../domain/search/message-search.ts';
import { type Atomic, recordIn, type StatementSource } from './statements.ts';
import { StoredMessageSearch } from './stored-message-search.ts';

const LIST = 'SELECT doc FROM messages WHERE chat_id = ? ORDER BY position';
const LAST = `${LIST} DESC LIMIT ?`;
/** A message keeps the place at which it first came. */
const WRITE = `INSERT INTO messages (chat_id, id, position, doc)
  VALUES (?1, ?2, (SELECT coalesce(max(position), 0) + 1 FROM messages WHERE chat_id = ?1), ?3)
  ON CONFLICT (chat_id, id) DO UPDATE SET doc = excluded.doc
  RETURNING position`;
const INSERT = 'INSERT INTO messages (chat_id, id, position, doc) VALUES (?, ?, ?, ?)';
const REMOVE = 'DELETE FROM messages WHERE chat_id = ?';
/** Composed in SQL: the parts of a conversation can be large, and nobody asks for them here. */
const USAGE_TURNS = `SELECT chat_id, json_object(
    'id', id, 'role', 'assistant', 'createdAt', doc -> '$.createdAt',
    'modelId', doc -> '$.modelId', 'parts', json('[]'), 'status', doc -> '$.status',
    'usage', doc -> '$.usage', 'error', NULL) AS doc
  FROM messages
  WHERE doc ->> '$.role' = 'assistant' AND json_type(doc, '$.usage') = 'object'
  ORDER BY chat_id, position`;

/** The messages of every chat in their order, each written together with what the search finds. */
export class StoredMessages {
  readonly #statement: StatementSource;
  readonly #atomic: Atomic;
  readonly #search: StoredMessageSearch;

  constructor(statement: StatementSource, prepare: StatementSource, atomic: Atomic) {
    this.#statement = statement;
    this.#atomic = atomic;
    this.#search = new StoredMessageSearch(statement, prepare, atomic);
  }

  listMessages(chatId: string): MessageRecord[] {
    return this.#statement(LIST)
      .all(chatId)
      .map(recordIn<MessageRecord>);
  }

  lastMessages(chatId: string, count: number): MessageRecord[] {
    return this.#statement(LAST)
      .all(chatId, count)
      .map(recordIn<MessageRecord>)
      .reverse();
  }

  putMessage(chatId: string, message: MessageRecord): void {
    this.#atomic(() => {
      const row = this.#statement(WRITE).get(chatId, message.id, JSON.stringify(message));
      this.#search.index(chatId, message, Number(row?.position));
    });
  }

  replaceMessages(chatId: string, messages: readonly MessageRecord[]): void {
    this.#atomic(() => {
      this.removeMessages(chatId);
      for (const [index, message] of messages.entries()) {
        const position = index + 1;
        this.#statement(INSERT).run(chatId, message.id, position, JSON.stringify(message));
        this.#search.index(chatId, message, position);
      }
    });
  }

  removeMessages(chatId: string): void {
    this.#atomic(() => {
      this.#statement(REMOVE).run(chatId);
      this.#search.removeChat(chatId);
    });
  }

  /** The charged answers of every chat, by its id, without what they say. */
  usageTurns(): Map<string, AssistantMessage[]> {
    const turns = new Map<string, AssistantMessage[]>();
    for (const row of this.#statement(USAGE_TURNS).all()) {
      const chatId = String(row.chat_id);
      const turn = recordIn<AssistantMessage>(row);
      const earlier = turns.get(chatId);
      if (earlier) earlier.push(turn);
      else turns.set(chatId, [turn]);
    }
    return turns;
  }

  searchMessages(query: string): MessageSearchHit[] {
    return this.#search.searchMessages(query);
  }

  backfillSearch(): void {
    this.#search.backfill();
  }
}
