/** What we know of one session of the engine: a chat's own, or that of one of its subagents. */
import type { ChatStatus, RelayUsage } from '../../../../domain/chats/chat-records.ts';
import type {
  PermissionPart,
  PlanPart,
  QuestionPart,
} from '../../../../domain/chats/message-parts.ts';
import type {
  EngineAssistantMessage,
  EngineMessage,
  EnginePart,
  EnginePermission,
} from '../../opencode/engine-records.ts';
import { wasAborted } from '../../opencode/mapping/error-text.ts';
import { SubagentSlots } from '../subagents/subagent-slots.ts';

/** The step of the chat's own session at which a card stands. */
export interface CardPlace {
  /** Empty: with the newest answer. */
  readonly messageID: string;
  readonly callID?: string | undefined;
}

interface PermissionEntry extends CardPlace {
  part: PermissionPart;
}

export interface QuestionEntry extends CardPlace {
  part: QuestionPart;
  /** As the engine sent them: it expects its own labels back. */
  readonly rawQuestions: readonly unknown[];
  /** The session that asks. */
  readonly sessionID: string;
}

interface SubagentFacts {
  readonly title: string;
  readonly agent: string;
  readonly startedAt: number;
  readonly endedAt: number | null;
}

export interface SessionState {
  readonly chatId: string;
  plan: PlanPart | null;
  /** The requests of subagents are kept with the chat's own session. */
  readonly permissions: Map<string, PermissionEntry>;
  readonly pending: Map<string, EnginePermission>;
  readonly questions: Map<string, QuestionEntry>;
  /** Answers that hold for the rest of the chat, while its settings stay. */
  readonly remembered: Set<string>;
  readonly parts: Map<string, EnginePart[]>;
  readonly messages: Map<string, EngineMessage>;
  /** The ids of the messages as the feed shows them. */
  order: string[];
  stopped: boolean;
  busy: boolean;
  /** Another request is being prepared for the engine: a turn that ends is an earlier one. */
  awaitsRequest: boolean;
  /** The engine has a request and has not begun with it: a turn that ends is an earlier one. */
  awaitsTurn: boolean;
  /** Requests of this run that were too long for the model, since the agent last finished a step. */
  overflowsInRow: number;
  /** Files that existed before: what the agent writes there is a change. */
  readonly knownFiles: Set<string>;
  readonly costs: RelayUsage[];
  /** Stopped answers that the relay still reads to their end. */
  draining: number;
  /** Null for a chat's own session. */
  readonly parent: string | null;
  subagent: SubagentFacts | null;
  readonly slots: SubagentSlots<EnginePermission>;
}

export function newSessionState(
  chatId: string,
  costs: readonly RelayUsage[] = [],
  parent: string | null = null,
): SessionState {
  return {
    chatId,
    plan: null,
    permissions: new Map(),
    pending: new Map(),
    questions: new Map(),
    remembered: new Set(),
    parts: new Map(),
    messages: new Map(),
    order: [],
    stopped: false,
    busy: false,
    awaitsRequest: false,
    awaitsTurn: false,
    overflowsInRow: 0,
    knownFiles: new Set(),
    costs: [...costs],
    draining: 0,
    parent,
    subagent:
      parent === null ? null : { title: '', agent: '', startedAt: Date.now(), endedAt: null },
    slots: new SubagentSlots(),
  };
}

export function latestAnswer({
  order,
  messages,
}: Pick<SessionState, 'order' | 'messages'>): EngineAssistantMessage | undefined {
  for (const id of order.toReversed()) {
    const message = messages.get(id);
    if (message?.role === 'assistant') return message;
  }
  return undefined;
}

/** How a chat stands once its session has nothing more to do. */
export function sessionEnd(state: SessionState, awaitsUser: boolean): ChatStatus {
  if (state.stopped) return 'stopped';
  const error = latestAnswer(state)?.error;
  if (error && !wasAborted(error)) return 'error';
  return awaitsUser ? 'awaiting' : 'done';
}
