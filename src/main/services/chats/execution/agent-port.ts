/** What can be done with a chat, wherever its agent works. */
import type {
  ChatRecord,
  MessageRecord,
  SubagentRecord,
} from '../../../../domain/chats/chat-records.ts';
import type { AnsweredBy, PermissionDecision } from '../../../../domain/chats/message-parts.ts';
import type { RevertPreview } from '../../../../domain/git/task-changes.ts';
import type { LanguageToolStatus } from '../../../../domain/language-tools/language-tools.ts';
import type { AttachmentRef } from '../../../../shared/attachments.ts';

/** A file that goes with a message, and where it lies on this computer. */
export interface MessageFile extends Pick<AttachmentRef, 'name' | 'kind' | 'size'> {
  readonly path: string;
  /** Tells whether the file at the path is still the one that the user gave. */
  readonly identity?: string;
  /** Where it really was then. */
  readonly place?: string;
}

export interface AgentPort {
  messages(chatId: string): Promise<readonly MessageRecord[]>;
  /** Brings into the stored feed all that the agent has of the chat, and starts the agent for that. */
  readSession(chatId: string): Promise<void>;
  stop(chatId: string): Promise<void>;
  subagents(chatId: string): Promise<readonly SubagentRecord[]>;
  stopActivity(chatId: string, activityId: string): Promise<void>;
  /** Sends one of the user's messages once more. */
  resend(chatId: string, messageId: string): Promise<void>;
  /** What an undo of the request would put back. */
  revertPreview(chatId: string, messageId: string): Promise<RevertPreview>;
  /** Gives the files that stay as they are. */
  revert(chatId: string, messageId: string): Promise<readonly string[]>;
  unrevert(chatId: string): Promise<readonly string[]>;
  languageToolStatus(chatId: string): Promise<LanguageToolStatus>;
  compact(chatId: string): Promise<void>;
  answerPermission(
    chatId: string,
    partId: string,
    decision: PermissionDecision,
    note: string,
  ): Promise<void>;
  dismissQuestion(chatId: string, partId: string): Promise<void>;
  rename(chatId: string, title: string): Promise<void>;
  pin(chatId: string, pinned: boolean): Promise<void>;
  duplicate(chatId: string): Promise<ChatRecord>;
  /** With the conversation up to the message, or all of it. */
  fork(chatId: string, messageId: string | null): Promise<ChatRecord>;
  archive(chatId: string, archived: boolean): Promise<void>;
  remove(chatId: string): Promise<void>;
  restore(chatId: string): Promise<void>;
  /**
   * Ends when the agent has taken the message. False: the chat was stopped before that, and the
   * message is nowhere but with the caller.
   */
  send(chatId: string, text: string, files: readonly MessageFile[]): Promise<boolean>;
  /** The user answers, unless it is said who does. */
  answerQuestion(
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
    by?: AnsweredBy,
  ): Promise<void>;
}

/** Stands in where no agent works: every operation fails with the reason. */
export function refusedExecution(reason: string): AgentPort {
  const refuse = async (): Promise<never> => {
    throw new Error(reason);
  };
  return {
    messages: refuse,
    readSession: refuse,
    stop: refuse,
    subagents: refuse,
    stopActivity: refuse,
    resend: refuse,
    revertPreview: refuse,
    revert: refuse,
    unrevert: refuse,
    languageToolStatus: refuse,
    compact: refuse,
    answerPermission: refuse,
    dismissQuestion: refuse,
    rename: refuse,
    pin: refuse,
    duplicate: refuse,
    fork: refuse,
    archive: refuse,
    remove: refuse,
    restore: refuse,
    send: refuse,
    answerQuestion: refuse,
  };
}
