/**
 * Keeps the feeds of chats on servers: their truth is a session there. A refresh reads all of it; until
 * the next one, the newest turn follows the events of its server.
 */
import { type ChatSpend, chatSpend } from '../../../../domain/account/usage.ts';
import type {
  ChatRecord,
  MessageRecord,
  SubagentRecord,
} from '../../../../domain/chats/chat-records.ts';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { NextWork } from '../../../../domain/servers/outbox.ts';
import { equal } from '../../../../shared/unknown-values.ts';
import { HISTORY_ROWS_MAX } from '../../servers/session-history/history-records.ts';
import {
  type HistoryRow,
  parseHistory,
  sessionHistory,
} from '../../servers/session-history/session-history.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import { type ServerSession, sessionSchema } from '../agent-protocol.ts';
import type { IdleReplyMark } from '../chat-status.ts';
import { STOPPED_BEFORE } from '../journal-records.ts';
import { LiveChats } from '../live/live-chats.ts';
import { ServerEvents } from '../live/server-events.ts';
import { SubagentSessions, type SubagentSpend } from '../sub-agents/subagent-sessions.ts';
import {
  failureOf,
  missingReply,
  stillUnsent,
  waitingUserMessage,
  withFailures,
} from './added-messages.ts';
import { titleOf } from './chat-projection.ts';
import { judgeSession, type SessionSigns, type SessionVerdict } from './judge-session.ts';
import { withBeginning } from './kept-beginning.ts';
import { readSnapshot, type Snapshot } from './read-snapshot.ts';
import { type FeedFacts, feedOf, INTERRUPTED } from './session-feed.ts';
import { RemoteSnapshotReadError } from './session-reads.ts';
import type { SnapshotServices } from './snapshot-services.ts';
import { type WaitingCards, waitingCards } from './waiting-cards.ts';

type JudgedSnapshot = Snapshot & Pick<SessionSigns, 'queued'>;

/** A snapshot as it is to be shown. */
interface Reading {
  readonly context: ServerChatContext;
  readonly session: ServerSession;
  readonly rows: readonly HistoryRow[];
  /** As the chat was shown before. */
  readonly stored: readonly MessageRecord[];
}

export class RemoteAgentSnapshots {
  readonly #services: SnapshotServices;
  readonly #live: LiveChats;
  readonly #subagents: SubagentSessions;
  readonly #events: ServerEvents;
  readonly #lastReads = new Map<string, number>();
  readonly #idleReplies = new Map<string, IdleReplyMark>();

  constructor(services: SnapshotServices) {
    this.#services = services;
    this.#live = new LiveChats(services);
    this.#subagents = new SubagentSessions(services);
    this.#events = new ServerEvents({ services, live: this.#live, subagents: this.#subagents });
  }

  /** Brings the chat to what its server has now, and gives its feed. One at a time for each chat. */
  async refresh(chatId: string): Promise<readonly MessageRecord[]> {
    const { authority, assertCurrent, context, outbox, queueRefresh, store } = this.#services;
    const epoch = authority.epoch(chatId);
    const revisions = () => [authority.policyRevision(chatId), outbox.changes(chatId)].join();
    const revision = revisions();
    const isOvertaken = () => authority.epoch(chatId) !== epoch;
    const chat = await context(chatId);
    // Asked after the engine, it could have passed on a message that neither of them showed.
    const next = await this.#nextWork(chat);
    const readAt = this.#live.sessionOf(chatId).now;
    const snapshot = await this.#read(chat, isOvertaken);
    if (!snapshot) return store.listMessages(chatId);
    const spend = await this.#subagents.subagentSpend(chatId, snapshot.tree);
    if (isOvertaken()) return store.listMessages(chatId);
    assertCurrent(chat.binding);
    if (revisions() !== revision) {
      queueRefresh(chatId);
      return store.listMessages(chatId);
    }
    // No event tells when the server has seen that the engine is done with it.
    const isIdle = snapshot.stateOf(chat.binding.sessionId) === 'idle';
    if (next === 'given' && isIdle) queueRefresh(chatId);
    return this.#show(chat, { ...snapshot, queued: next !== 'none' }, spend, readAt);
  }

  /** When the last refresh of the chat ended; 0 for never. */
  lastRead(chatId: string): number {
    return this.#lastReads.get(chatId) ?? 0;
  }

  forget(chatId: string): void {
    this.#live.forget(chatId);
    this.#subagents.forget(chatId);
    this.#lastReads.delete(chatId);
    this.#idleReplies.delete(chatId);
  }

  onRemoteEvent(chatId: string, event: unknown): void {
    this.#events.take(chatId, event);
  }

  children(chatId: string, fresh = false): Promise<readonly ServerSession[]> {
    return this.#subagents.children(chatId, fresh);
  }

  subagents(chatId: string): Promise<readonly SubagentRecord[]> {
    return this.#subagents.subagents(chatId);
  }

  /** Null when there is nothing to show: the chat was stopped meanwhile, or its session is gone. */
  async #read(context: ServerChatContext, isOvertaken: () => boolean): Promise<Snapshot | null> {
    const { assertCurrent, markSessionDeleted, requests, sessionGone } = this.#services;
    const { binding, client } = context;
    const read = (fresh: boolean) =>
      readSnapshot(context, requests, this.#subagents.tree(binding.chatId, fresh));
    try {
      return await read(false);
    } catch (error) {
      if (!(error instanceof RemoteSnapshotReadError)) throw error;
      if (isOvertaken()) return null;
      assertCurrent(binding);
    }
    try {
      return await read(true);
    } catch (error) {
      const isGone =
        error instanceof RemoteSnapshotReadError && (await sessionGone(client, binding));
      if (!isGone) throw error;
      assertCurrent(binding);
      markSessionDeleted(binding.chatId, binding);
      return null;
    }
  }

  /** A task isn't done while the next message is on its way from the queue to the engine. */
  async #nextWork({ binding, chat }: ServerChatContext): Promise<NextWork> {
    const { outbox } = this.#services;
    if (binding.environmentId === null || chat.status === 'stopped') return 'none';
    if (chat.status !== 'running' && !outbox.chatIds().includes(chat.id)) return 'none';
    return outbox.nextWork(chat.id).catch(() => 'waiting');
  }

  #show(
    context: ServerChatContext,
    snapshot: JudgedSnapshot,
    spend: readonly SubagentSpend[],
    readAt: number,
  ): readonly MessageRecord[] {
    const { decisions, mapping, observed, rubCatalog, store } = this.#services;
    const { chatId, sessionId, directory } = context.binding;
    const session = sessionSchema.parse(snapshot.session);
    if (session.id !== sessionId || session.directory !== directory) {
      throw new VerdalError('remote-session-scope-mismatch');
    }
    const read = parseHistory(snapshot.history, sessionId);
    this.#live.flush(chatId);
    const stored = store.listMessages(chatId);
    const rows = this.#live.sessionOf(chatId).join(read, readAt, textsIn(stored));
    const reading = { context, session, rows, stored };

    const waiting = this.#waitingCards(reading, snapshot);
    const verdict = this.#judge(reading, snapshot, waiting.cards.length > 0);
    const earlier = new Map(stored.map(message => [message.id, message]));
    const facts: FeedFacts = {
      mapping: mapping(chatId),
      isPriced: rubCatalog(chatId),
      cards: waiting.cards,
      interrupted: verdict.interrupted,
      answered: requestId => decisions.answer(chatId, requestId),
      earlier: id => earlier.get(id),
    };
    const isCut = read.length >= HISTORY_ROWS_MAX;
    const start = isCut ? (rows[0]?.info.time.created ?? 0) : 0;
    const files = filesIn(stored.filter(({ createdAt }) => createdAt < start));
    const { messages: told, filesBefore } = feedOf(sessionHistory(rows), facts, files);
    const { modelId } = context.chat.settings;
    const failure =
      verdict.failure && missingReply({ kind: 'failed', modelId, ...verdict.failure });
    const messages = withFailures(told, failure ? [...stored, failure] : stored);
    const whole = [
      ...(isCut ? withBeginning(messages, stored) : messages),
      ...this.#added(context.chat, verdict, messages),
    ];
    this.#write(chatId, whole, stored);
    if (observed(chatId)) this.#live.goOn(chatId, { facts, filesBefore, messages: whole });
    else this.#live.forget(chatId);
    this.#lastReads.set(chatId, Date.now());
    decisions.retain(chatId, new Set([...snapshot.questions, ...snapshot.permissions].map(idOf)));
    this.#patch(reading, verdict, isCut, spendOf(whole, spend));
    return whole;
  }

  #waitingCards({ context, rows }: Reading, snapshot: Snapshot): WaitingCards {
    const { allowGranted, decisions, log, permissionRules } = this.#services;
    const { binding, chat, client } = context;
    const { chatId, sessionId, directory } = binding;
    const waiting = waitingCards({
      chatId,
      sessionId,
      subagents: snapshot.tree.sessions,
      rows,
      questions: snapshot.questions,
      permissions: snapshot.permissions,
      rules: permissionRules(chat.settings),
      decisions,
      log,
    });
    if (waiting.granted.length > 0) allowGranted(chatId, client, directory, waiting.granted);
    return waiting;
  }

  /** Also settles the last message, if the server shows what became of it. */
  #judge(
    { context, session, rows, stored }: Reading,
    { stateOf, queued }: JudgedSnapshot,
    waiting: boolean,
  ): SessionVerdict {
    const { state, saveDelivery, chat } = this.#services;
    const { chatId, sessionId } = context.binding;
    const delivery = state.delivery.get(chatId);
    const live = this.#live.sessionOf(chatId);
    const verdict = judgeSession({
      rows,
      serverState: stateOf(sessionId),
      revision: session.time.updated,
      waiting,
      stopped: chat(chatId).status === 'stopped',
      delivery,
      prompt: state.waitingPrompts.get(chatId),
      queued,
      mark: this.#idleReplies.get(chatId),
      failureOf: messageId => live.failureOf(messageId) ?? failureOf(messageId, stored),
      wasInterrupted: answerId =>
        stored.some(
          message =>
            message.id === answerId &&
            message.role === 'assistant' &&
            message.error === INTERRUPTED,
        ),
    });
    if (verdict.mark) this.#idleReplies.set(chatId, verdict.mark);
    else this.#idleReplies.delete(chatId);
    if (verdict.delivery !== delivery) {
      if (verdict.delivery) state.delivery.set(chatId, verdict.delivery);
      else {
        state.delivery.delete(chatId);
        // The server takes the project back when the turn ends.
        state.projectLeases.delete(chatId);
      }
      saveDelivery();
    }
    return verdict;
  }

  /** What the session doesn't have: a message that still waits, and why nothing came. */
  #added(
    { id: chatId, settings: { modelId } }: ChatRecord,
    { delivery, isUnconfirmed }: SessionVerdict,
    feed: readonly MessageRecord[],
  ): readonly MessageRecord[] {
    const prompt = stillUnsent(this.#services.state.waitingPrompts.get(chatId), feed);
    const added: MessageRecord[] = [];
    if (prompt) added.push(waitingUserMessage(prompt));
    if (prompt?.failed !== undefined && prompt.failed !== STOPPED_BEFORE) {
      const { messageId, createdAt, failed: error } = prompt;
      added.push(missingReply({ kind: 'refused', messageId, createdAt, modelId, error }));
    }
    if (delivery && isUnconfirmed) {
      const { messageId, createdAt } = delivery;
      const error = 'remote-turn-execution-unconfirmed';
      added.push(missingReply({ kind: 'unconfirmed', messageId, createdAt, modelId, error }));
    }
    return added;
  }

  /** Writes and tells what looks different: of a chat at rest, nothing. */
  #write(
    chatId: string,
    messages: readonly MessageRecord[],
    stored: readonly MessageRecord[],
  ): void {
    const { emit, store } = this.#services;
    const changed = messages.filter(
      (message, place) => JSON.stringify(message) !== JSON.stringify(stored[place]),
    );
    if (changed.length === 0 && messages.length === stored.length) return;
    if (stored.every(({ id }, place) => messages[place]?.id === id)) {
      store.atomic(() => {
        for (const message of changed) store.putMessage(chatId, message);
      });
      for (const message of changed) emit({ type: 'message.updated', chatId, message });
      return;
    }
    store.replaceMessages(chatId, messages);
    emit({ type: 'messages.reset', chatId, messages });
  }

  #patch(
    { context, session, rows }: Reading,
    { status, delivery }: SessionVerdict,
    isCut: boolean,
    spend: ChatSpend,
  ): void {
    const { chat, patch, policyMatches, policySeen, state } = this.#services;
    const { chatId } = context.binding;
    const { settings } = context.chat;
    const latest = chat(chatId);
    const rules = Array.isArray(session.permission) ? session.permission : [];
    const isVerified = policyMatches(rules, settings);
    const prompt = state.waitingPrompts.get(chatId);
    const changes = {
      status,
      title: titleOf(latest, context.chat, session, isCut ? [] : rows),
      updatedAt: Math.max(session.time.updated, delivery?.createdAt ?? 0, prompt?.createdAt ?? 0),
      remotePolicy: isVerified ? 'verified' : 'server',
      ...spend,
    } as const satisfies Partial<ChatRecord>;
    const isSame = Object.entries(changes).every(([field, value]) =>
      equal(latest[field as keyof ChatRecord], value),
    );
    if (!isSame) patch(chatId, changes, false);
    if (isVerified) policySeen(chatId, rules, settings);
  }
}

function idOf({ id }: { readonly id: string }): string {
  return id;
}

/** An answer may have grown after the server last kept its text. */
function textsIn(stored: readonly MessageRecord[]): ReadonlyMap<string, string> {
  const texts = partsIn(stored).filter(part => part.type === 'text' || part.type === 'reasoning');
  return new Map(texts.map(({ id, markdown }) => [id, markdown]));
}

function filesIn(messages: readonly MessageRecord[]): ReadonlySet<string> {
  return new Set(partsIn(messages).flatMap(part => (part.type === 'file' ? [part.path] : [])));
}

function partsIn(messages: readonly MessageRecord[]): readonly MessagePart[] {
  return messages.flatMap(message => (message.role === 'assistant' ? message.parts : []));
}

function spendOf(
  messages: readonly MessageRecord[],
  subagents: readonly SubagentSpend[],
): ChatSpend {
  const own = messages.flatMap(message => (message.role === 'assistant' && message.usage) || []);
  return chatSpend([...own, ...subagents]);
}
