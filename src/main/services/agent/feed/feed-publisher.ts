/** Stores the feeds of the chats and tells of them, as far as something looks different. */
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { isRunningAnswer } from '../../../../domain/chats/chat-rules.ts';
import { isSame } from '../../../../shared/kept-results.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { isSettingsMessage, turnsOf, turnWith } from '../../opencode/feed/feed-turns.ts';
import { mergedFeed } from '../../opencode/feed/merged-feed.ts';
import { RebuildSchedule } from '../../opencode/feed/rebuild-schedule.ts';
import { StreamMessageWrites } from '../../store/stream-message-writes.ts';
import type { AgentContext } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { subagentRecord } from '../subagents/subagent-record.ts';
import { FeedBuilder } from './feed-builder.ts';

export class FeedPublisher {
  readonly #context: AgentContext;
  readonly #builder: FeedBuilder;
  readonly #writes: StreamMessageWrites;
  readonly #schedule = new RebuildSchedule(sessionId => this.#rebuildChanged(sessionId));
  /** What was last told of each session, in its order. */
  readonly #told = new WeakMap<SessionState, Map<string, MessageRecord>>();
  /** What was stored of a subagent before this run heard of it. */
  readonly #earlier = new WeakMap<SessionState, readonly MessageRecord[]>();

  constructor(context: AgentContext) {
    this.#context = context;
    this.#builder = new FeedBuilder(context);
    const { store, log } = context.options;
    this.#writes = new StreamMessageWrites(
      (chatId, message) => store.putMessage(chatId, message),
      error => log(`agent: save streaming turn: ${messageOf(error)}`),
    );
  }

  snapshotMessages(chatId: string): readonly MessageRecord[] {
    this.#writes.flush(chatId);
    return this.#context.options.store.listMessages(chatId);
  }

  /** Whatever the engine says of the answer, it stays as it was when its run was lost. */
  rememberInterruption(chatId: string, message: MessageRecord): void {
    this.#builder.rememberInterruption(chatId, message);
  }

  /** Keeps what only the store knows of a session that this run sees for the first time. */
  rememberStored(state: SessionState, messages: readonly MessageRecord[]): void {
    const told = this.#toldOf(state);
    const earlier = messages.filter(({ id }) => !told.has(id));
    this.#builder.rememberStored(state, earlier);
    if (state.parent !== null) this.#earlier.set(state, earlier);
  }

  rememberLost(state: SessionState): void {
    this.#builder.rememberLost(state);
  }

  scheduleRebuild(sessionId: string, messageId: string): void {
    if (this.#context.sessions.has(sessionId)) this.#schedule.add(sessionId, messageId);
  }

  flushRebuilds(sessionId: string): void {
    this.#rebuildChanged(sessionId);
    const state = this.#context.sessions.get(sessionId);
    if (state) this.#writes.flush(state.chatId);
  }

  cancelScheduledRebuilds(): void {
    this.#schedule.clear();
  }

  rebuild(sessionId: string, messageId?: string): void {
    this.#schedule.drop(sessionId, messageId);
    const state = this.#context.sessions.get(sessionId);
    if (!state) return;
    if (state.parent !== null) {
      this.#publishSubagent(sessionId, state);
      return;
    }
    const turn = messageId === undefined ? undefined : turnWith(state, messageId);
    const turns = messageId === undefined ? turnsOf(state) : turn ? [turn] : [];
    const told = this.#toldOf(state);
    for (const message of turns.flatMap(each => this.#builder.messagesOf(state, each))) {
      if (told.get(message.id) === message) continue;
      this.#publish(state.chatId, message);
      told.set(message.id, message);
    }
  }

  /** Tells the whole feed anew when messages have come or gone in the middle of it. */
  republish(state: SessionState): void {
    const { chatId } = state;
    const { store } = this.#context.options;
    const feed = this.#builder.feedOf(state);
    const told = this.#toldOf(state);
    if (isSame([...told.values()], feed) || !this.#context.chat(chatId)) return;
    const messages = store.atomic(() => {
      const merged = mergedFeed(
        feed,
        store.listMessages(chatId),
        ({ id }) => !told.has(id) && !isToldOtherwise(state, id),
      );
      store.replaceMessages(chatId, merged);
      return merged;
    });
    this.#writes.discard(chatId);
    this.#told.set(state, new Map(feed.map(message => [message.id, message])));
    this.#context.events.emit({ type: 'messages.reset', chatId, messages });
  }

  /** Only where the engine never knew the messages: it tells itself which of its own are gone. */
  dropUndone({ chatId, messages: known }: SessionState, messageId: string): void {
    const feed = this.snapshotMessages(chatId);
    const start = feed.findIndex(({ id }) => id === messageId);
    const messages = feed.filter(({ id }, place) => place < start || start < 0 || known.has(id));
    if (messages.length === feed.length) return;
    this.#context.options.store.replaceMessages(chatId, messages);
    this.#context.events.emit({ type: 'messages.reset', chatId, messages });
  }

  clearStreamingWrites(): void {
    this.#writes.clear();
  }

  forgetChat(chatId: string): void {
    this.#writes.discard(chatId);
    this.#builder.forgetChat(chatId);
  }

  #rebuildChanged(sessionId: string): void {
    for (const messageId of this.#schedule.take(sessionId)) this.rebuild(sessionId, messageId);
  }

  /** Only an answer that goes on may wait for its next version before it is written. */
  #publish(chatId: string, message: MessageRecord): void {
    this.#writes.put(chatId, message, isRunningAnswer(message));
    this.#context.events.emit({ type: 'message.updated', chatId, message });
  }

  #publishSubagent(sessionId: string, state: SessionState): void {
    const { chatId } = state;
    const { store } = this.#context.options;
    const earlier = this.#earlier.get(state) ?? [];
    const feed = this.#builder.feedOf(state);
    const messages = mergedFeed(feed, earlier, ({ id }) => !state.messages.has(id));
    const subagent = subagentRecord(sessionId, state, messages);
    if (!subagent) return;
    store.putSubagent(chatId, subagent);
    this.#context.events.emit({ type: 'subagent.updated', chatId, subagent });
  }

  #toldOf(state: SessionState): Map<string, MessageRecord> {
    const told = this.#told.get(state) ?? new Map<string, MessageRecord>();
    this.#told.set(state, told);
    return told;
  }
}

/** It has become a part of another answer, or is a note that nobody is shown. */
function isToldOtherwise(state: SessionState, messageId: string): boolean {
  const role = state.messages.get(messageId)?.role;
  return role === 'assistant' || isSettingsMessage(state, messageId);
}
