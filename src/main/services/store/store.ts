import { join } from 'node:path';
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import type {
  AssistantMessage,
  ChatRecord,
  DecisionRecord,
  MessageRecord,
  RelayUsage,
  SubagentRecord,
} from '../../../domain/chats/chat-records.ts';
import type { ScheduledTask } from '../../../domain/schedules/scheduled-tasks.ts';
import type { MessageSearchHit } from '../../../domain/search/message-search.ts';
import { sqliteTransaction } from '../../../shared/node/sqlite-transaction.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { openProfileDatabase, openProfileDatabaseToRead } from './profile-database.ts';
import { StoredChatRecords } from './stored-chat-records.ts';
import { StoredChats } from './stored-chats.ts';
import { StoredMessages } from './stored-messages.ts';
import { StoredSchedules } from './stored-schedules.ts';
import { QUEUE_ROW_PREFIX, StoredSettings } from './stored-settings.ts';

const DATABASE_FILE = 'verdal.sqlite';
/** The setting that says that the messages of older builds can be searched. */
const SEARCH_BACKFILLED = 'searchBackfilled';

/** The database of one profile: everything that a profile keeps for good goes through it. */
export class Store {
  readonly #database: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();
  readonly #settings: StoredSettings;
  readonly #chats: StoredChats;
  readonly #messages: StoredMessages;
  readonly #schedules: StoredSchedules;
  readonly #chatRecords: StoredChatRecords;
  #transactionDepth = 0;

  /** Opens the profile's database or makes a new one; fails when it cannot be trusted to keep data. */
  constructor(profileFolder: string, fileName = DATABASE_FILE) {
    const file = join(profileFolder, fileName);
    try {
      this.#database = openProfileDatabase(file);
    } catch (error) {
      throw openingFailure(file, error);
    }
    const statement = (sql: string) => this.#statement(sql);
    const atomic = <T>(operation: () => T) => this.atomic(operation);
    this.#settings = new StoredSettings(statement, atomic);
    this.#chats = new StoredChats(statement);
    this.#messages = new StoredMessages(statement, sql => this.#prepare(sql), atomic);
    this.#schedules = new StoredSchedules(statement);
    this.#chatRecords = new StoredChatRecords(statement);
    try {
      this.#backfillSearch();
    } catch (error) {
      this.close();
      throw openingFailure(file, error);
    }
  }

  /**
   * Runs synchronous work whose writes must land together. Inside another call it joins that one's
   * transaction: a failure that the outer operation handles undoes nothing.
   */
  atomic<T>(operation: () => T): T {
    if (this.#transactionDepth > 0) return operation();
    this.#transactionDepth = 1;
    try {
      return sqliteTransaction(this.#database, operation);
    } finally {
      this.#transactionDepth = 0;
    }
  }

  /** The JSON value of a settings row; the fallback when there is none that can be read. */
  getSetting(key: string, fallback: unknown): unknown {
    return this.#settings.getSetting(key, fallback);
  }

  setSetting(key: string, value: unknown): void {
    this.#settings.setSetting(key, value);
  }

  deleteSetting(key: string): void {
    this.#settings.deleteSetting(key);
  }

  /** Keeps a recovery copy of the row's text, whatever becomes of the row. */
  quarantineSetting(key: string): void {
    this.#settings.quarantineSetting(key);
  }

  /** Every key that begins with the prefix, in no certain order. */
  settingKeys(prefix: string): string[] {
    return this.#settings.settingKeys(prefix);
  }

  /** Every chat, archived and deleted ones too, the one that changed last first. */
  listChats(): ChatRecord[] {
    return this.#chats.listChats();
  }

  /** The chats in which the agent works or waits for an answer. */
  busyChats(): ChatRecord[] {
    return this.#chats.busyChats();
  }

  /** The chats in which something is stored as running or waiting: themselves, an answer, a subagent. */
  unfinishedChats(): ChatRecord[] {
    return this.#chats.unfinishedChats();
  }

  /** The models that chats were set to use, each once. */
  chatModelIds(): string[] {
    return this.#chats.chatModelIds();
  }

  getChat(id: string): ChatRecord | null {
    return this.#chats.getChat(id);
  }

  /** What still waited to be sent in a chat goes when the chat is deleted. */
  putChat(chat: ChatRecord, sessionId: string | null): void {
    this.atomic(() => {
      this.#chats.putChat(chat, sessionId);
      if (chat.deletedAt) this.deleteSetting(QUEUE_ROW_PREFIX + chat.id);
    });
  }

  /** The engine session that the chat is bound to. */
  sessionIdOf(chatId: string): string | null {
    return this.#chats.sessionIdOf(chatId);
  }

  /** Removes the chat for good, with everything that belongs to it. */
  removeChat(id: string): void {
    this.atomic(() => {
      this.#chatRecords.removeOfChat(id);
      this.#messages.removeMessages(id);
      this.#chats.removeChat(id);
      this.deleteSetting(QUEUE_ROW_PREFIX + id);
    });
  }

  listMessages(chatId: string): MessageRecord[] {
    return this.#messages.listMessages(chatId);
  }

  /** The oldest of them first. */
  lastMessages(chatId: string, count: number): MessageRecord[] {
    return this.#messages.lastMessages(chatId, count);
  }

  /** A new message comes last; one that is there keeps its place. */
  putMessage(chatId: string, message: MessageRecord): void {
    this.#messages.putMessage(chatId, message);
  }

  replaceMessages(chatId: string, messages: readonly MessageRecord[]): void {
    this.#messages.replaceMessages(chatId, messages);
  }

  /** The charged answers of every chat, by its id, without what they say. */
  usageTurns(): Map<string, AssistantMessage[]> {
    return this.#messages.usageTurns();
  }

  /** The messages that hold the text in any case, those of the newest chats first. */
  searchMessages(query: string): MessageSearchHit[] {
    return this.#messages.searchMessages(query);
  }

  listScheduled(): ScheduledTask[] {
    return this.#schedules.listScheduled();
  }

  getScheduled(id: string): ScheduledTask | null {
    return this.#schedules.getScheduled(id);
  }

  /** The tasks whose next run is at or before the time. */
  dueScheduledIds(time: number): string[] {
    return this.#schedules.dueScheduledIds(time);
  }

  putScheduled(task: ScheduledTask): void {
    this.#schedules.putScheduled(task);
  }

  removeScheduled(id: string): void {
    this.#schedules.removeScheduled(id);
  }

  listSubagents(chatId: string): SubagentRecord[] {
    return this.#chatRecords.listSubagents(chatId);
  }

  putSubagent(chatId: string, subagent: SubagentRecord): void {
    this.#chatRecords.putSubagent(chatId, subagent);
  }

  putDecision(decision: DecisionRecord): void {
    this.#chatRecords.putDecision(decision);
  }

  /** The latest decisions first. */
  listDecisions(since: number, limit: number): DecisionRecord[] {
    return this.#chatRecords.listDecisions(since, limit);
  }

  pruneDecisions(before: number): void {
    this.#chatRecords.pruneDecisions(before);
  }

  addUsage(chatId: string, charge: RelayUsage): void {
    this.#chatRecords.addUsage(chatId, charge);
  }

  listUsage(chatId: string): RelayUsage[] {
    return this.#chatRecords.listUsage(chatId);
  }

  close(): void {
    this.#statements.clear();
    this.#database.close();
  }

  #backfillSearch(): void {
    if (this.getSetting(SEARCH_BACKFILLED, false) === true) return;
    this.#messages.backfillSearch();
    this.setSetting(SEARCH_BACKFILLED, true);
  }

  /** Every fixed query is prepared once; one that is iterated row by row must not be shared so. */
  #statement(sql: string): StatementSync {
    const known = this.#statements.get(sql);
    if (known) {
      this.#refuseEndedTransaction();
      return known;
    }
    const statement = this.#prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }

  #prepare(sql: string): StatementSync {
    this.#refuseEndedTransaction();
    return this.#database.prepare(sql);
  }

  /** A full disk, for one, ends a transaction; what followed would land without what came before. */
  #refuseEndedTransaction(): void {
    if (this.#transactionDepth > 0 && !this.#database.isTransaction) {
      throw new Error('store-transaction-ended');
    }
  }
}

function openingFailure(file: string, error: unknown): Error {
  return new Error(`${messageOf(error)} (${file})`, { cause: error });
}

/**
 * Reads one settings row of a profile without opening its store, as is needed before there is one.
 * Whatever goes wrong gives the fallback: the store will tell the reason when it opens.
 */
export function peekSetting(
  profileFolder: string,
  key: string,
  fallback: unknown,
  fileName = DATABASE_FILE,
): unknown {
  try {
    using database = openProfileDatabaseToRead(join(profileFolder, fileName));
    const row = database?.prepare('SELECT value FROM settings WHERE key = ?').get(key);
    return row ? JSON.parse(String(row.value)) : fallback;
  } catch {
    return fallback;
  }
}
