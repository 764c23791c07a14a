/** Shows the answers of chats on servers while they grow, word by word as the events tell of them. */
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { RebuildSchedule } from '../../opencode/feed/rebuild-schedule.ts';
import { StreamMessageWrites } from '../../store/stream-message-writes.ts';
import { withEarlierSteps } from '../snapshots/kept-beginning.ts';
import { type FeedFacts, feedOf } from '../snapshots/session-feed.ts';
import type { SnapshotServices } from '../snapshots/snapshot-services.ts';
import { LiveSession } from './live-session.ts';

/** What the last read of a chat has found. */
export interface ReadChat {
  readonly facts: FeedFacts;
  /** The files that were there before the newest turn. */
  readonly filesBefore: ReadonlySet<string>;
  readonly messages: readonly MessageRecord[];
}

/** The messages of the newest turn, and what may have been added behind them. */
const SHOWN_MAX = 8;

interface LiveChat {
  readonly session: LiveSession;
  read?: Omit<ReadChat, 'messages'>;
  /** As last told, by its id. */
  readonly shown: Map<string, MessageRecord>;
}

export type LiveServices = Pick<SnapshotServices, 'store' | 'emit' | 'log'>;

export class LiveChats {
  readonly #services: LiveServices;
  readonly #chats = new Map<string, LiveChat>();
  readonly #writes: StreamMessageWrites;
  readonly #schedule = new RebuildSchedule(chatId => this.#publish(chatId));

  constructor(services: LiveServices) {
    this.#services = services;
    const { store, log } = services;
    this.#writes = new StreamMessageWrites(
      (chatId, message) => store.putMessage(chatId, message),
      error => log(`remote agent: save streaming turn: ${messageOf(error)}`),
    );
  }

  sessionOf(chatId: string): LiveSession {
    return this.#chatOf(chatId).session;
  }

  /** The newest turn has changed. */
  changed(chatId: string): void {
    this.#schedule.add(chatId, chatId);
  }

  /** The store has all that was told of the chat. */
  flush(chatId: string): void {
    this.#writes.flush(chatId);
  }

  /** From here on the events continue what was read. */
  goOn(chatId: string, { facts, filesBefore, messages }: ReadChat): void {
    const chat = this.#chatOf(chatId);
    chat.read = { facts, filesBefore };
    chat.shown.clear();
    for (const message of messages.slice(-SHOWN_MAX)) chat.shown.set(message.id, message);
  }

  forget(chatId: string): void {
    try {
      if (this.#services.store.getChat(chatId)) this.#writes.flush(chatId);
    } catch (error) {
      this.#services.log(`remote agent: save last streaming turn: ${messageOf(error)}`);
    }
    this.#writes.discard(chatId);
    this.#schedule.drop(chatId);
    this.#chats.delete(chatId);
  }

  #chatOf(chatId: string): LiveChat {
    const known = this.#chats.get(chatId);
    if (known) return known;
    const chat: LiveChat = { session: new LiveSession(), shown: new Map() };
    this.#chats.set(chatId, chat);
    return chat;
  }

  #publish(chatId: string): void {
    const { store, emit } = this.#services;
    const chat = this.#chats.get(chatId);
    const turn = chat?.session.turn;
    if (!chat?.read || !turn || !store.getChat(chatId)) return;
    const { shown, read } = chat;
    const facts = { ...read.facts, earlier: (id: string) => shown.get(id) };
    for (const mapped of feedOf(turn, facts, read.filesBefore).messages) {
      const isAnswer = mapped.role === 'assistant';
      const message = isAnswer ? withEarlierSteps(mapped, [...shown.values()]) : mapped;
      const before = shown.get(message.id);
      if (before && JSON.stringify(before) === JSON.stringify(message)) continue;
      shown.set(message.id, message);
      this.#writes.put(chatId, message, isAnswer && mapped.status === 'running');
      emit({ type: 'message.updated', chatId, message });
    }
  }
}
