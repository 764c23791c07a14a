/** The chats of a profile and what belongs to them, as they are stored and shown. */
import type { TaskSettings } from './task-settings.ts';

export type ChatStatus = 'idle' | 'running' | 'awaiting' | 'stopped' | 'error' | 'done';

/** How a title was made, so that a window can show it in its own language; null: its own words. */
export type ChatTitleLabel =
  | null
  | { readonly kind: 'untitled' }
  | {
      readonly kind: 'copy' | 'fork';
      readonly source: string;
      readonly sourceUntitled?: true;
      /** The steps that the source itself went through, the oldest first. */
      readonly sourceSuffixes?: readonly ('copy' | 'fork')[];
    };

/** Times are milliseconds since the epoch. */
export interface ChatRecord {
  readonly id: string;
  readonly title: string;
  readonly titleLabel?: ChatTitleLabel;
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly pinned: boolean;
  readonly folder: string | null;
  readonly status: ChatStatus;
  readonly settings: TaskSettings;
  readonly archivedAt?: number | null;
  readonly deletedAt?: number | null;
  /** The first message that an undo took back: from it on the conversation is hidden. */
  readonly revertedFrom?: string | null;
}

export interface TurnUsage {
  readonly inputTokens: number;
  readonly outputTokens: number;
  /** Null where the provider is not priced in the account's currency. */
  readonly cost: number | null;
  /** The charge may still grow. */
  readonly pending: boolean;
}

export interface UserMessage {
  readonly id: string;
  readonly role: 'user';
  readonly createdAt: number;
  readonly text: string;
  readonly attachments: readonly MessageAttachment[];
  /** No words of the user's: from here on the agent works with a summary of what came before. */
  readonly compaction?: 'auto' | 'manual';
}

export interface MessageAttachment {
  readonly id: string;
  readonly name: string;
  readonly kind: 'file' | 'image';
  readonly size: number;
}

/** Everything that the agent did in answer to one message. */
export interface AssistantMessage {
  readonly id: string;
  readonly role: 'assistant';
  readonly createdAt: number;
  readonly modelId: string;
  readonly parts: readonly MessagePart[];
  readonly status: 'running' | 'awaiting' | 'done' | 'error' | 'stopped';
  readonly usage: TurnUsage | null;
  readonly error: string | null;
  /** What the agent keeps in mind after this answer. */
  readonly contextTokens?: number;
}

export type MessageRecord = UserMessage | AssistantMessage;

export type MessagePart =
  | {
      readonly type: 'text' | 'reasoning';
      readonly id: string;
      readonly markdown: string;
      readonly streaming?: boolean;
    }
  | { readonly type: 'recap'; readonly id: string; readonly recap: string }
  | QuestionPart;

export interface QuestionPart {
  readonly type: 'question';
  readonly id: string;
  /** Null until the user has answered. */
  readonly answers: readonly (readonly string[])[] | null;
  readonly dismissed?: boolean;
  readonly expired?: boolean;
}

/** One run of an agent that the chat's agent started for a part of the task. */
export interface SubagentRecord {
  readonly id: string;
  readonly startedAt: number;
}

/** A question of the agent's to the user that has come to its end. */
export interface DecisionRecord {
  readonly id: string;
  readonly chatId: string;
  readonly endedAt: number;
}

/** What the router charged for one answer of a model. */
export interface RelayUsage {
  /** Of the engine that asked, when it named one. */
  readonly sessionId: string | null;
  /** The router's name for the answer. */
  readonly generationId: string | null;
  /** Null while the router has not priced the answer. */
  readonly cost: number | null;
  readonly promptTokens: number;
  readonly completionTokens: number;
  /** The moment to which the charge belongs. */
  readonly at: number;
}

/** A task that starts by itself when its time comes. */
export interface ScheduledTask {
  readonly id: string;
  readonly updatedAt: number;
  readonly enabled: boolean;
  /** Null: no further run is planned. */
  readonly nextRunAt: number | null;
}
