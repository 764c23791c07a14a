/** What agents ask the user, in all chats together. */
import type { ChatTitleLabel, DecisionRecord } from '../chats/chat-records.ts';
import type { PermissionPart, QuestionPart } from '../chats/message-parts.ts';
import type { ExecutionTarget, ReasoningEffort } from '../tasks/task-settings.ts';

export type Decision = OpenQuestion | OpenPermission;

interface OpenRequest {
  /** The id of the part that asks; for a chat on a server with the chat's id before it. */
  readonly id: string;
  readonly chatId: string;
  readonly executionTarget?: ExecutionTarget | undefined;
  readonly chatTitle: string;
  readonly chatTitleLabel?: ChatTitleLabel | undefined;
  readonly folder: string | null;
  readonly askedAt: number;
  /** The title of the subagent that asks. */
  readonly subagent: string | null;
}

export interface OpenQuestion extends OpenRequest {
  readonly kind: 'question';
  readonly part: QuestionPart;
  readonly delegation: Delegation | null;
}

export interface OpenPermission extends OpenRequest {
  readonly kind: 'permission';
  readonly part: PermissionPart;
}

/** An agent of the user's that answers a question on the user's behalf. */
interface Delegate {
  readonly agentId: string;
  readonly name: string;
  readonly modelId: string;
  readonly reasoningEffort: ReasoningEffort | null;
}

export type Delegation = Delegate &
  (
    | { readonly status: 'thinking'; readonly reason?: string }
    /** The user decides, with the agent's advice. */
    | {
        readonly status: 'unsure';
        readonly reason: string;
        readonly suggestion: readonly (readonly string[])[];
      }
    | { readonly status: 'failed'; readonly reason?: string }
  );

export interface DecisionsSnapshot {
  readonly open: readonly Decision[];
  /** Those that came to their end in the last days, the newest first. */
  readonly records: readonly DecisionRecord[];
}

export const EMPTY_DECISIONS: DecisionsSnapshot = { open: [], records: [] };
