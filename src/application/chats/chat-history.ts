/**
 * Keeps the feed of every chat that the window has opened: what was read, what is streamed, and what
 * the user has sent and the host has not shown yet. A feed is never emptied to be filled again.
 */
import type {
  MessageRecord,
  SubagentRecord,
  UserMessage,
} from '../../domain/chats/chat-records.ts';
import {
  isBlankUserMessage,
  keepStreamedItems,
  repairBlankUserMessages,
} from '../../domain/chats/message-history.ts';
import { portErrorMessage } from '../../domain/ports/port-errors.ts';
import type { AppStore } from '../app/app-store.ts';
import { withEntry } from '../app/record-changes.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import { pruneSentMessages, type SentEntry } from './sending/sent-messages.ts';
import { SubagentLists } from './subagent-lists.ts';
import { withStreamed } from './with-streamed.ts';

type Agent = Pick<AppPorts['agent'], 'messages' | 'subagents'>;
type Feed = readonly MessageRecord[];

/** Enough to fill any window; the rest of a long chat follows them. */
const NEWEST_FIRST = 100;

interface Load {
  /** What was told during the read is newer than its answer. */
  readonly streamed: Set<string>;
  readonly streamedSubagents: Set<string>;
  readonly done: Promise<void>;
}

export class ChatHistory {
  readonly #store: AppStore;
  readonly #agent: Agent;
  readonly #subagents: SubagentLists;
  readonly #loaded = new Set<string>();
  /** The answer of a read that is no longer here is of no use. */
  readonly #loading = new Map<string, Load>();
  /** In the order in which they were sent. */
  readonly #sent = new Map<string, readonly SentEntry[]>();
  #disposed = false;

  constructor(store: AppStore, agent: Agent) {
    this.#store = store;
    this.#agent = agent;
    this.#subagents = new SubagentLists(store, agent);
  }

  /** For a chat that was made here: there is nothing to read. */
  markLoaded(chatId: string): void {
    this.#loaded.add(chatId);
  }

  /** Never fails: why a feed could not be read stands in the store. */
  load(chatId: string, { again = false } = {}): Promise<void> {
    if (this.#disposed || (!again && this.#isLoaded(chatId))) return Promise.resolve();
    const running = this.#loading.get(chatId);
    if (running) return running.done;
    const { promise: done, resolve } = Promise.withResolvers<void>();
    const load: Load = { streamed: new Set(), streamedSubagents: new Set(), done };
    this.#loading.set(chatId, load);
    this.#setError(chatId, null);
    resolve(this.#read(chatId, load));
    return done;
  }

  reset(chatId: string, history: Feed): void {
    this.#loading.delete(chatId);
    this.#adopt(chatId, history);
  }

  update(chatId: string, message: MessageRecord): void {
    // The engine tells of a message before it tells its words.
    if (isBlankUserMessage(message)) return;
    this.#loading.get(chatId)?.streamed.add(message.id);
    const entries = this.#waiting(chatId);
    const waiting = this.#prune(chatId, [message]);
    const matched = entries.find(entry => !waiting.includes(entry.message));
    this.#setFeed(chatId, withStreamed(this.#feed(chatId), message, matched?.message.id));
  }

  async loadSubagents(chatId: string, streamed: Iterable<string> = []): Promise<void> {
    if (!this.#disposed) await this.#subagents.load(chatId, streamed);
  }

  updateSubagent(chatId: string, subagent: SubagentRecord): void {
    this.#loading.get(chatId)?.streamedSubagents.add(subagent.id);
    this.#subagents.update(chatId, subagent);
  }

  showSent(chatId: string, message: UserMessage): void {
    const feed = this.#feed(chatId);
    const known = new Set(feed.map(({ id }) => id));
    this.#setWaiting(chatId, [...this.#waiting(chatId), { message, known }]);
    this.#setFeed(chatId, [...feed, message]);
  }

  /** False when it waits no longer: the host's record of it stays. */
  dropSent(chatId: string, sentId: string): boolean {
    const entries = this.#waiting(chatId);
    const others = entries.filter(({ message }) => message.id !== sentId);
    if (others.length === entries.length) return false;
    this.#setWaiting(chatId, others);
    const feed = this.#feed(chatId).filter(({ id }) => id !== sentId);
    this.#setFeed(chatId, feed);
    return true;
  }

  /** What the store holds of the chat goes with the chat itself. */
  remove(chatId: string): void {
    this.#loading.delete(chatId);
    this.#loaded.delete(chatId);
    this.#sent.delete(chatId);
    this.#subagents.remove(chatId);
  }

  dispose(): void {
    this.#disposed = true;
    this.#loading.clear();
    this.#loaded.clear();
    this.#sent.clear();
    this.#subagents.dispose();
  }

  #isLoaded(chatId: string): boolean {
    const { messages, messageErrors } = this.#store.getAuthoritative();
    return this.#loaded.has(chatId) && chatId in messages && !(chatId in messageErrors);
  }

  async #read(chatId: string, load: Load): Promise<void> {
    const isCurrent = () => this.#loading.get(chatId) === load;
    try {
      const history = await this.#wholeHistory(chatId, load);
      if (!isCurrent()) return;
      this.#adopt(chatId, keepStreamedItems(history, this.#feed(chatId), load.streamed));
      if (isCurrent()) void this.loadSubagents(chatId, load.streamedSubagents);
    } catch (error) {
      if (isCurrent()) this.#setError(chatId, portErrorMessage(error));
    } finally {
      if (isCurrent()) this.#loading.delete(chatId);
    }
  }

  /** A long chat of which nothing is shown yet shows its end meanwhile. */
  async #wholeHistory(chatId: string, load: Load): Promise<Feed> {
    if (chatId in this.#store.getAuthoritative().messages) return this.#agent.messages(chatId);
    const newest = await this.#agent.messages(chatId, NEWEST_FIRST);
    if (newest.length !== NEWEST_FIRST || this.#loading.get(chatId) !== load) return newest;
    this.#show(chatId, keepStreamedItems(newest, this.#feed(chatId), load.streamed));
    return this.#agent.messages(chatId);
  }

  #adopt(chatId: string, history: Feed): void {
    this.#loaded.add(chatId);
    this.#show(chatId, history);
  }

  /** The host's records take the place of the feed; what they lack of the sent ones follows. */
  #show(chatId: string, history: Feed): void {
    const repaired = history.some(isBlankUserMessage)
      ? repairBlankUserMessages(history, this.#feed(chatId), !this.#sent.has(chatId))
      : history;
    const feed = [...repaired, ...this.#prune(chatId, repaired)];
    this.#store.patch(({ messages, messageErrors }) => ({
      messages: withEntry(messages, chatId, feed),
      messageErrors: withEntry(messageErrors, chatId, null),
    }));
  }

  /** Answers the sent messages that still wait after these records. */
  #prune(chatId: string, records: Feed): readonly UserMessage[] {
    const entries = pruneSentMessages(records, this.#waiting(chatId));
    this.#setWaiting(chatId, entries);
    return entries.map(({ message }) => message);
  }

  #waiting(chatId: string): readonly SentEntry[] {
    return this.#sent.get(chatId) ?? [];
  }

  #setWaiting(chatId: string, entries: readonly SentEntry[]): void {
    if (entries.length > 0) this.#sent.set(chatId, entries);
    else this.#sent.delete(chatId);
  }

  #feed(chatId: string): Feed {
    return this.#store.getAuthoritative().messages[chatId] ?? [];
  }

  #setFeed(chatId: string, feed: Feed): void {
    this.#store.patch(({ messages }) => ({ messages: withEntry(messages, chatId, feed) }));
  }

  #setError(chatId: string, text: string | null): void {
    this.#store.patch(({ messageErrors }) => ({
      messageErrors: withEntry(messageErrors, chatId, text),
    }));
  }
}
