/** Builds a chat's feed from the state of its session. Only turns that have changed are mapped again. */

import { interruptMessage } from '../../../../domain/agent/interruption.ts';
import type {
  AssistantMessage,
  MessageRecord,
  UserMessage,
} from '../../../../domain/chats/chat-records.ts';
import { KeptResults } from '../../../../shared/kept-results.ts';
import type { EngineAssistantMessage, EngineMessage } from '../../opencode/engine-records.ts';
import { type FeedTurn, isSettingsMessage, turnsOf } from '../../opencode/feed/feed-turns.ts';
import { copyKey } from '../../opencode/feed/merged-feed.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import { mapUserMessage } from '../../opencode/mapping/user-message.ts';
import type { AgentContext } from '../agent-context.ts';
import { mappingContext } from '../chats/chat-folders.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { type EarlierTurn, turnFacts, turnMessage } from './turn-message.ts';

export class FeedBuilder {
  readonly #context: AgentContext;
  #mapping: MappingContext;
  /** The environment whose paths the mapping knows. */
  #env: RunningEnvironment | null = null;
  readonly #users = new KeptResults<EngineMessage, UserMessage>();
  readonly #answers = new KeptResults<EngineMessage, AssistantMessage | null>();
  /** The answers of each chat whose run was lost. */
  readonly #interrupted = new Map<string, Map<string, AssistantMessage>>();
  /** The answers of a session as they were stored before this run, by their ids and as copies. */
  readonly #stored = new WeakMap<SessionState, ReadonlyMap<string, AssistantMessage>>();

  constructor(context: AgentContext) {
    this.#context = context;
    this.#mapping = mappingContext(context);
  }

  rememberInterruption(chatId: string, message: MessageRecord): void {
    if (message.role !== 'assistant' || !message.interrupted) return;
    const known = this.#interrupted.get(chatId);
    if (known) known.set(message.id, message);
    else this.#interrupted.set(chatId, new Map([[message.id, message]]));
  }

  /** Keeps what only the stored feed knows of a session that this run sees for the first time. */
  rememberStored(state: SessionState, messages: readonly MessageRecord[]): void {
    if (this.#stored.has(state)) return;
    const answers = messages.filter(message => message.role === 'assistant');
    const originals = answers.map(answer => [answer.id, answer] as const);
    const copies = answers.map(answer => [copyKey(answer), answer] as const);
    this.#stored.set(state, new Map([...copies, ...originals]));
    state.plan ??= answers.at(-1)?.parts.find(part => part.type === 'plan') ?? null;
  }

  /** For a session of an earlier run: nothing works on the answers any more that it has not ended. */
  rememberLost(state: SessionState): void {
    for (const turn of turnsOf(state)) {
      const [first] = turn.answers;
      const last = turn.answers.at(-1);
      if (
        !first ||
        !last ||
        last.time.completed ||
        last.error ||
        this.#earlier(state, first).stored
      )
        continue;
      const answer = this.#answer(state, turn);
      if (!answer) continue;
      this.rememberInterruption(state.chatId, interruptMessage({ ...answer, status: 'running' }));
    }
  }

  forgetChat(chatId: string): void {
    this.#interrupted.delete(chatId);
  }

  feedOf(state: SessionState): readonly MessageRecord[] {
    return turnsOf(state).flatMap(turn => this.messagesOf(state, turn));
  }

  /** What hasn't changed is the same object as before. */
  messagesOf(state: SessionState, turn: FeedTurn): readonly MessageRecord[] {
    return [this.#userMessage(state, turn), this.#answer(state, turn)].filter(
      message => message !== null,
    );
  }

  /** A message whose words have not come yet may still turn out to be a note. */
  #userMessage(state: SessionState, { user }: FeedTurn): UserMessage | null {
    const parts = user ? (state.parts.get(user.id) ?? []) : [];
    if (!user || parts.length === 0 || isSettingsMessage(state, user.id)) return null;
    return this.#users.get(user, [...parts], () =>
      mapUserMessage(user, parts, this.#currentMapping()),
    );
  }

  #answer(state: SessionState, turn: FeedTurn): AssistantMessage | null {
    const [first] = turn.answers;
    if (!first) return null;
    const earlier = this.#earlier(state, first);
    const facts = turnFacts(state, turn, earlier);
    const { status, usage, plan, cards } = facts;
    const inputs = [
      ...[earlier.interrupted, earlier.stored, status, plan, state.knownFiles.size],
      ...[usage?.inputTokens, usage?.outputTokens, usage?.cost, usage?.pending],
      ...cards.flatMap(({ part, callID }) => [part, callID]),
      turn.user,
      ...turn.answers.flatMap(answer => [answer, ...(state.parts.get(answer.id) ?? [])]),
    ];
    return this.#answers.get(first, inputs, () =>
      turnMessage(state, turn, earlier, facts, this.#currentMapping()),
    );
  }

  #earlier(state: SessionState, first: EngineAssistantMessage): EarlierTurn {
    const stored = this.#stored.get(state);
    return {
      interrupted: this.#interrupted.get(state.chatId)?.get(first.id),
      stored: stored?.get(first.id) ?? stored?.get(copyKey(first)),
    };
  }

  /** Stays the same object as long as it answers the same, since mapped steps are kept by it. */
  #currentMapping(): MappingContext {
    if (this.#env !== this.#context.env) {
      this.#env = this.#context.env;
      this.#mapping = mappingContext(this.#context);
    }
    return this.#mapping;
  }
}
