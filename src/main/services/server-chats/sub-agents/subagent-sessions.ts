/** The sessions of the agents to which a chat's agent delegates on its server. Nothing of them is stored. */
import { z } from 'zod';
import { subagentTitle } from '../../../../domain/agent/agents.ts';
import type { SubagentRecord, TurnUsage } from '../../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { sameRemoteSessionBinding } from '../../../../domain/servers/server-tasks.ts';
import { Limiter } from '../../../../shared/limiter.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import {
  type HistoryRow,
  parseHistory,
  sessionHistory,
} from '../../servers/session-history/session-history.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import { type ServerSession, sessionSchema } from '../agent-protocol.ts';
import { answered } from '../engine-answers.ts';
import type { RemoteBinding } from '../journal-records.ts';
import { feedOf, usageOf } from '../snapshots/session-feed.ts';
import { readMessages, readStates, snapshotRead } from '../snapshots/session-reads.ts';

const CACHED_MAX = 32;
const TREE_MS = 2000;
const READS_AT_ONCE = 8;
const DEPTH_MAX = 8;
const SUBAGENTS_MAX = 100;
const HISTORY_CHARS_MAX = 128 * 1024;
const NO_HISTORY = 'remote-subagent-history-unavailable';

const sessionsSchema = z.array(sessionSchema);

export interface SubagentServices {
  context(chatId: string): Promise<ServerChatContext>;
  /** Fails when the chat is no longer bound like that. */
  assertCurrent(binding: RemoteBinding): void;
  mapping(chatId: string): MappingContext;
  /** Whether the engine of the chat pays for its models with the account of this computer. */
  rubCatalog(chatId: string): boolean;
}

/** What a subagent took; without a cost and not yet settled while nobody can tell. */
export type SubagentSpend = Omit<TurnUsage, 'pending'> & Partial<Pick<TurnUsage, 'pending'>>;

interface SessionSpend {
  /** When the session had last changed; -1 when it could not be read. */
  readonly updated: number;
  readonly amounts: readonly SubagentSpend[];
}

/** Counts as not yet priced, never as free. */
const UNKNOWN_SPEND: SubagentSpend = { cost: null, inputTokens: 0, outputTokens: 0 };

export interface SubagentTree {
  /** The chat's own subagents first, then theirs, and so on. */
  readonly sessions: readonly ServerSession[];
  /** Why some are missing. */
  readonly limit?: string | undefined;
}

/** Keeps what was read last, for as long as its chat is bound to the same session. */
class BoundCache<Value> {
  readonly #entries = new Map<string, { readonly binding: RemoteBinding; readonly value: Value }>();

  get(key: string, binding: RemoteBinding): Value | undefined {
    const entry = this.#entries.get(key);
    return entry && sameRemoteSessionBinding(entry.binding, binding) ? entry.value : undefined;
  }

  set(key: string, binding: RemoteBinding, value: Value): void {
    this.#entries.delete(key);
    this.#entries.set(key, { binding, value });
    const [oldest] = this.#entries.keys();
    if (this.#entries.size > CACHED_MAX && oldest !== undefined) this.#entries.delete(oldest);
  }

  forget(chatId: string): void {
    for (const [key, { binding }] of this.#entries) {
      if (binding.chatId === chatId) this.#entries.delete(key);
    }
  }
}

export class SubagentSessions {
  readonly #services: SubagentServices;
  readonly #trees = new BoundCache<SubagentTree & { readonly at: number }>();
  readonly #spend = new BoundCache<ReadonlyMap<string, SessionSpend>>();
  /** By session. */
  readonly #feeds = new BoundCache<{
    readonly updated: number;
    readonly rows: readonly HistoryRow[];
  }>();

  constructor(services: SubagentServices) {
    this.#services = services;
  }

  /** For those who must know them all: fails when there are too many. */
  async children(chatId: string, fresh = false): Promise<readonly ServerSession[]> {
    const { sessions, limit } = await this.tree(chatId, fresh);
    if (limit !== undefined) throw new VerdalError(limit);
    return sessions;
  }

  /** Of very many only the newest. */
  async tree(chatId: string, fresh = false): Promise<SubagentTree> {
    const context = await this.#services.context(chatId);
    const { binding } = context;
    const known = this.#trees.get(chatId, binding);
    if (!fresh && known && Date.now() - known.at < TREE_MS) return known;
    const tree = await this.#readTree(context);
    this.#trees.set(chatId, binding, { ...tree, at: Date.now() });
    return tree;
  }

  /** Whether the session was one of the chat's subagents when these were last read. */
  isKnown(binding: RemoteBinding, sessionId: string): boolean {
    const tree = this.#trees.get(binding.chatId, binding);
    return tree?.sessions.some(({ id }) => id === sessionId) ?? false;
  }

  /** An event has told of the session: a new subagent of the chat counts at once. */
  adopt(binding: RemoteBinding, value: unknown): void {
    const { data: session } = sessionSchema.safeParse(value);
    const { chatId, sessionId, directory } = binding;
    if (session?.parentID === undefined || session.directory !== directory) return;
    if (session.parentID !== sessionId && !this.isKnown(binding, session.parentID)) return;
    const { sessions = [], ...tree } = this.#trees.get(chatId, binding) ?? { at: 0 };
    const others = sessions.filter(({ id }) => id !== session.id);
    // With a new one, all are to be read again when they are next asked for.
    const at = others.length < sessions.length ? tree.at : 0;
    this.#trees.set(chatId, binding, { ...tree, sessions: [...others, session], at });
  }

  async subagentSpend(
    chatId: string,
    { sessions, limit }: SubagentTree,
  ): Promise<readonly SubagentSpend[]> {
    if (sessions.length === 0) return [];
    const context = await this.#services.context(chatId);
    const { binding } = context;
    const known = this.#spend.get(chatId, binding);
    const spend = await eachAtOnce(sessions, async session => {
      const earlier = known?.get(session.id);
      const isSame = earlier?.updated === session.time.updated;
      return [session.id, isSame ? earlier : await this.#readSpend(context, session)] as const;
    });
    this.#services.assertCurrent(binding);
    this.#spend.set(chatId, binding, new Map(spend));
    const amounts = spend.flatMap(([, session]) => session.amounts);
    return limit === undefined ? amounts : [...amounts, UNKNOWN_SPEND];
  }

  /** Those to which the chat's own agent has delegated. */
  async subagents(chatId: string): Promise<readonly SubagentRecord[]> {
    const context = await this.#services.context(chatId);
    const { binding, client } = context;
    const { sessionId: sessionID, directory } = binding;
    const [listed, stateOf] = await Promise.all([
      snapshotRead('children', client.v2.session.children({ sessionID, directory })),
      readStates(client, directory),
    ]).catch(cause => {
      throw new VerdalError('remote-subagents-unavailable', undefined, { cause });
    });
    this.#services.assertCurrent(binding);
    const sessions = sessionsSchema.parse(listed).filter(child => child.directory === directory);
    const records = await eachAtOnce(sessions, session =>
      this.#record(context, session, stateOf(session.id) !== 'idle'),
    );
    this.#services.assertCurrent(binding);
    return records;
  }

  forget(chatId: string): void {
    for (const cache of [this.#trees, this.#spend, this.#feeds]) cache.forget(chatId);
  }

  async #readTree({ binding, client }: ServerChatContext): Promise<SubagentTree> {
    const { sessionId, directory } = binding;
    const found = new Map<string, ServerSession>();
    let parents = [sessionId];
    for (let depth = 0; depth < DEPTH_MAX && parents.length > 0; depth += 1) {
      const children = await eachAtOnce(parents, async sessionID => {
        const call = client.v2.session.children({ sessionID, directory });
        const listed = sessionsSchema.parse(await snapshotRead('children', call));
        this.#services.assertCurrent(binding);
        return listed.filter(
          child => child.directory === directory && child.parentID === sessionID,
        );
      });
      const level = children.flat().filter(({ id }) => id !== sessionId && !found.has(id));
      const free = SUBAGENTS_MAX - found.size;
      const newest = level.toSorted((a, b) => b.time.created - a.time.created).slice(0, free);
      for (const child of level) if (newest.includes(child)) found.set(child.id, child);
      const sessions = [...found.values()];
      if (level.length > free) return { sessions, limit: 'remote-subagent-scope-limit' };
      parents = level.map(({ id }) => id);
    }
    const limit = parents.length > 0 ? 'remote-subagent-depth-limit' : undefined;
    return { sessions: [...found.values()], limit };
  }

  /** One that can't be read is read again next time. */
  async #readSpend(
    { binding, client }: ServerChatContext,
    { id, time }: ServerSession,
  ): Promise<SessionSpend> {
    const isPriced = this.#services.rubCatalog(binding.chatId);
    try {
      const history = await answered(readMessages(client, binding.directory, id), NO_HISTORY);
      const amounts = parseHistory(history, id).flatMap(({ info }) =>
        info.role === 'assistant' && info.time.completed !== undefined
          ? [usageOf([info], isPriced)]
          : [],
      );
      return { updated: time.updated, amounts };
    } catch {
      return { updated: -1, amounts: [UNKNOWN_SPEND] };
    }
  }

  async #record(
    context: ServerChatContext,
    session: ServerSession,
    isRunning: boolean,
  ): Promise<SubagentRecord> {
    const { chatId } = context.binding;
    const rows = await this.#history(context, session, isRunning);
    const facts = {
      mapping: this.#services.mapping(chatId),
      isPriced: this.#services.rubCatalog(chatId),
      cards: [],
      interrupted: false,
      answered: () => undefined,
      earlier: () => undefined,
    };
    const messages = rows.flatMap(row => feedOf(sessionHistory([row]), facts).messages);
    const last = messages.findLast(message => message.role === 'assistant');
    const end = last?.status === 'error' || last?.status === 'stopped' ? last.status : 'done';
    return {
      id: session.id,
      ...subagentTitle(session.title),
      status: isRunning ? 'running' : end,
      startedAt: session.time.created,
      endedAt: isRunning ? null : session.time.updated,
      messages,
    };
  }

  async #history(
    { binding, client }: ServerChatContext,
    { id, time }: ServerSession,
    isRunning: boolean,
  ): Promise<readonly HistoryRow[]> {
    const known = this.#feeds.get(id, binding);
    if (!isRunning && known?.updated === time.updated) {
      this.#feeds.set(id, binding, known);
      return known.rows;
    }
    const history = await answered(readMessages(client, binding.directory, id), NO_HISTORY);
    this.#services.assertCurrent(binding);
    const rows = parseHistory(history, id);
    const last = rows.at(-1)?.info;
    const hasEnded = last?.role === 'assistant' && (last.time.completed || last.error);
    if (!isRunning && hasEnded && JSON.stringify(rows).length <= HISTORY_CHARS_MAX) {
      this.#feeds.set(id, binding, { updated: time.updated, rows });
    }
    return rows;
  }
}

/** In the order of the items, a few at a time. */
function eachAtOnce<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const readers = new Limiter(READS_AT_ONCE);
  return Promise.all(items.map(item => readers.run(() => work(item))));
}
