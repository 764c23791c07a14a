/** The chats of a profile and what belongs to them, as they are stored and shown. */

import type { describePageElement } from '../browser/page-elements.ts';
import type { TaskSettings } from '../tasks/task-settings.ts';
import type { AnsweredBy, MessagePart, PermissionDecision } from './message-parts.ts';

export type { MessagePart, QuestionPart } from './message-parts.ts';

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
  /** What the chat has spent, in the account's currency. */
  readonly cost?: number;
  readonly tokens?: { readonly input: number; readonly output: number };
  /** Some charge isn't known yet: the cost is a lower bound. */
  readonly costPending?: boolean;
  /** The chat that this one was forked from. */
  readonly forkSource?: string;
  /** Where the conversation is to be taken from, until the fork has its own session. */
  readonly forkOf?: ChatForkOf | null;
  /** Set once the source's work folder was copied. */
  readonly forkedFrom?: {
    readonly chatId: string;
    /** Folders that can be built again and were left out. */
    readonly skipped: readonly string[];
  };
  /** Of a chat on a server. */
  readonly creationRequest?: { readonly id: string; readonly settingsDigest: string };
  /** Whether a server's permissions were confirmed to match the settings. */
  readonly remotePolicy?: 'verified' | 'server';
}

export interface ChatForkOf {
  readonly sessionId: string;
  /** Null: the whole conversation. */
  readonly beforeMessageId: string | null;
  readonly chatId: string;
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
  /** Where the agent could read the file; null when it was not given to the agent. */
  readonly path?: string | null;
  /** A small picture as a data address, only while a window sends the message. */
  readonly preview?: string;
  /** The picked element of a web page, only while a window sends the message. */
  readonly element?: AttachedElement;
}

export type AttachedElement = ReturnType<typeof describePageElement>;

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
  /** Holds the summary with which the agent goes on after a compaction. */
  readonly summary?: true | undefined;
  /** What the agent keeps in mind after this answer. */
  readonly contextTokens?: number;
  /** Cut off by the end of its environment. */
  readonly interrupted?: true | undefined;
}

export type MessageRecord = UserMessage | AssistantMessage;

/** One run of an agent that the chat's agent started for a part of the task. */
export interface SubagentRecord {
  /** Its session in the engine. */
  readonly id: string;
  readonly title: string;
  /** The engine's name of the agent; empty when nothing names it. */
  readonly agent: string;
  readonly status: 'running' | 'done' | 'error' | 'stopped';
  readonly startedAt: number;
  readonly endedAt: number | null;
  readonly messages: readonly MessageRecord[];
}

/** Something that an agent asked the user, once it has come to its end. */
export interface DecisionRecord {
  readonly id: string;
  readonly chatId: string;
  readonly chatTitle: string;
  readonly chatTitleLabel?: ChatTitleLabel | undefined;
  readonly folder: string | null;
  readonly kind: 'question' | 'permission';
  readonly title: string;
  readonly askedAt: number;
  readonly endedAt: number;
  /** Expired: nobody could decide any more. */
  readonly outcome: 'answered' | 'dismissed' | 'expired';
  /** For each question what was chosen. */
  readonly answer: readonly string[];
  readonly by: AnsweredBy | null;
  readonly permission?: PermissionDecision;
  /** Why the agent that answered for the user decided so. */
  readonly reason?: string;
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
