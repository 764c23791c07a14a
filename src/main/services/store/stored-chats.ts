import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { recordIn, type StatementSource } from './statements.ts';

const LIST = 'SELECT doc FROM chats ORDER BY updated_at DESC';
const LIST_BUSY = `SELECT doc FROM chats
  WHERE doc ->> '$.status' IN ('running', 'awaiting') ORDER BY updated_at DESC`;
/** Only the newest message of a chat can be unfinished, and only that one is read. */
const LIST_UNFINISHED = `SELECT doc FROM chats
  WHERE doc ->> '$.status' IN ('running', 'awaiting')
    OR (SELECT doc ->> '$.status' FROM messages WHERE chat_id = chats.id
        ORDER BY position DESC LIMIT 1) IN ('running', 'awaiting')
    OR EXISTS (SELECT 1 FROM subagents
        WHERE chat_id = chats.id AND doc ->> '$.status' = 'running')`;
const MODEL_IDS = `SELECT DISTINCT doc ->> '$.settings.modelId' AS model FROM chats
  WHERE json_type(doc, '$.settings.modelId') = 'text' AND model <> ''`;
const READ = 'SELECT doc FROM chats WHERE id = ?';
/** Replacing the row instead would give it a new row id, which search results are ordered by. */
const WRITE = `INSERT INTO chats (id, session_id, updated_at, doc) VALUES (?, ?, ?, ?)
  ON CONFLICT (id) DO UPDATE
  SET session_id = excluded.session_id, updated_at = excluded.updated_at, doc = excluded.doc`;
const SESSION = 'SELECT session_id FROM chats WHERE id = ?';
const REMOVE = 'DELETE FROM chats WHERE id = ?';

/** The chats of a profile, each with the engine session that it is bound to. */
export class StoredChats {
  readonly #statement: StatementSource;

  constructor(statement: StatementSource) {
    this.#statement = statement;
  }

  listChats(): ChatRecord[] {
    return this.#statement(LIST)
      .all()
      .map(recordIn<ChatRecord>);
  }

  busyChats(): ChatRecord[] {
    return this.#statement(LIST_BUSY)
      .all()
      .map(recordIn<ChatRecord>);
  }

  unfinishedChats(): ChatRecord[] {
    return this.#statement(LIST_UNFINISHED)
      .all()
      .map(recordIn<ChatRecord>);
  }

  chatModelIds(): string[] {
    return this.#statement(MODEL_IDS)
      .all()
      .map(row => String(row.model));
  }

  getChat(id: string): ChatRecord | null {
    const row = this.#statement(READ).get(id);
    return row ? recordIn(row) : null;
  }

  putChat(chat: ChatRecord, sessionId: string | null): void {
    this.#statement(WRITE).run(chat.id, sessionId, chat.updatedAt, JSON.stringify(chat));
  }

  sessionIdOf(id: string): string | null {
    const session = this.#statement(SESSION).get(id)?.session_id ?? null;
    return session === null ? null : String(session);
  }

  removeChat(id: string): void {
    this.#statement(REMOVE).run(id);
  }
}
