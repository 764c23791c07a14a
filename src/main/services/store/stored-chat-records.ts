import type {
  DecisionRecord,
  RelayUsage,
  SubagentRecord,
} from '../../../domain/chats/chat-records.ts';
import { recordIn, type StatementSource } from './statements.ts';

const LIST_SUBAGENTS = 'SELECT doc FROM subagents WHERE chat_id = ? ORDER BY started_at';
const WRITE_SUBAGENT = `INSERT INTO subagents (chat_id, id, started_at, doc) VALUES (?, ?, ?, ?)
  ON CONFLICT (chat_id, id) DO UPDATE SET started_at = excluded.started_at, doc = excluded.doc`;
const WRITE_DECISION = `INSERT INTO decisions (id, chat_id, ended_at, doc) VALUES (?, ?, ?, ?)
  ON CONFLICT (id) DO UPDATE
  SET chat_id = excluded.chat_id, ended_at = excluded.ended_at, doc = excluded.doc`;
const LIST_DECISIONS =
  'SELECT doc FROM decisions WHERE ended_at >= ? ORDER BY ended_at DESC LIMIT ?';
const PRUNE_DECISIONS = 'DELETE FROM decisions WHERE ended_at < ?';
const ADD_USAGE = 'INSERT INTO usage (chat_id, at, doc) VALUES (?, ?, ?)';
const LIST_USAGE = 'SELECT doc FROM usage WHERE chat_id = ? ORDER BY at, rowid';
const REMOVE_OF_CHAT = ['subagents', 'usage', 'decisions'].map(
  table => `DELETE FROM ${table} WHERE chat_id = ?`,
);

/** What gathers beside the messages of a chat: its sub-agents, ended decisions and charges. */
export class StoredChatRecords {
  readonly #statement: StatementSource;

  constructor(statement: StatementSource) {
    this.#statement = statement;
  }

  listSubagents(chatId: string): SubagentRecord[] {
    return this.#statement(LIST_SUBAGENTS)
      .all(chatId)
      .map(recordIn<SubagentRecord>);
  }

  putSubagent(chatId: string, subagent: SubagentRecord): void {
    const { id, startedAt } = subagent;
    this.#statement(WRITE_SUBAGENT).run(chatId, id, startedAt, JSON.stringify(subagent));
  }

  putDecision(decision: DecisionRecord): void {
    const { id, chatId, endedAt } = decision;
    this.#statement(WRITE_DECISION).run(id, chatId, endedAt, JSON.stringify(decision));
  }

  listDecisions(since: number, limit: number): DecisionRecord[] {
    return this.#statement(LIST_DECISIONS)
      .all(since, limit)
      .map(recordIn<DecisionRecord>);
  }

  pruneDecisions(before: number): void {
    this.#statement(PRUNE_DECISIONS).run(before);
  }

  addUsage(chatId: string, charge: RelayUsage): void {
    this.#statement(ADD_USAGE).run(chatId, charge.at, JSON.stringify(charge));
  }

  listUsage(chatId: string): RelayUsage[] {
    return this.#statement(LIST_USAGE)
      .all(chatId)
      .map(recordIn<RelayUsage>);
  }

  removeOfChat(chatId: string): void {
    for (const sql of REMOVE_OF_CHAT) this.#statement(sql).run(chatId);
  }
}
