import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import {
  type MessageSearchHit,
  searchableText,
  snippetOf,
} from '../../../domain/search/message-search.ts';
import { log } from '../log/log.ts';
import { searchAllChats, searchNewestChats } from './search-queries.ts';
import { type Atomic, type Row, recordIn, type StatementSource } from './statements.ts';

const WRITE = `INSERT INTO messages_search (chat_id, id, role, position, text) VALUES (?, ?, ?, ?, ?)
  ON CONFLICT (chat_id, id) DO UPDATE
  SET role = excluded.role, position = excluded.position, text = excluded.text`;
const REMOVE = 'DELETE FROM messages_search WHERE chat_id = ? AND id = ?';
const REMOVE_CHAT = 'DELETE FROM messages_search WHERE chat_id = ?';
const CHAT_IDS = 'SELECT id FROM chats';
const MESSAGES = 'SELECT position, doc FROM messages WHERE chat_id = ?';

/** Every transaction waits for the disk: with one for each message, a big profile would take minutes. */
const BACKFILLED_CHATS_AT_ONCE = 100;

/**
 * Finds messages by what they say. Their text lies in a table of its own in lower case, since SQLite
 * itself ignores the case of English letters only.
 */
export class StoredMessageSearch {
  readonly #statement: StatementSource;
  readonly #prepare: StatementSource;
  readonly #atomic: Atomic;

  /** `prepare` gives a new statement each time, for those that may be left in the middle. */
  constructor(statement: StatementSource, prepare: StatementSource, atomic: Atomic) {
    this.#statement = statement;
    this.#prepare = prepare;
    this.#atomic = atomic;
  }

  index(chatId: string, message: MessageRecord, position: number): void {
    const text = searchableText(message).toLowerCase();
    if (text === '') this.#statement(REMOVE).run(chatId, message.id);
    else this.#statement(WRITE).run(chatId, message.id, message.role, position, text);
  }

  removeChat(chatId: string): void {
    this.#statement(REMOVE_CHAT).run(chatId);
  }

  /** Indexes every message. Interrupted, it has done no harm and can begin anew. */
  backfill(): void {
    const chatIds = this.#statement(CHAT_IDS)
      .all()
      .map(row => String(row.id));
    for (let begin = 0; begin < chatIds.length; begin += BACKFILLED_CHATS_AT_ONCE) {
      this.#atomic(() => {
        for (const chatId of chatIds.slice(begin, begin + BACKFILLED_CHATS_AT_ONCE)) {
          this.#indexChat(chatId);
        }
      });
    }
  }

  searchMessages(query: string): MessageSearchHit[] {
    const needle = query.toLowerCase();
    if (needle === '') return [];
    const pattern = `%${needle.replaceAll(/[\\%_]/g, '\\$&')}%`;
    const found =
      searchNewestChats(this.#prepare, pattern) ?? searchAllChats(this.#prepare, pattern);
    return found.map(({ chat_id, id, role, text }) => ({
      chatId: String(chat_id),
      messageId: String(id),
      role: role === 'user' ? 'user' : 'assistant',
      snippet: snippetOf(String(text), needle),
    }));
  }

  #indexChat(chatId: string): void {
    // One by one: a long conversation may not fit into memory.
    for (const row of this.#prepare(MESSAGES).iterate(chatId)) {
      const message = readable(row, chatId);
      if (message) this.index(chatId, message, Number(row.position));
    }
  }
}

/** One damaged message must not keep the whole profile from opening. */
function readable(row: Row, chatId: string): MessageRecord | undefined {
  try {
    return recordIn(row);
  } catch {
    log(`search: message ${row.position} of chat ${chatId} cannot be read`);
    return undefined;
  }
}
