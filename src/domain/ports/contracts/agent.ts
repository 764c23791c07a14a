import type {
  ChatRecord,
  MessageAttachment,
  MessageRecord,
  SubagentRecord,
} from '../../chats/chat-records.ts';
import type { PermissionDecision } from '../../chats/message-parts.ts';
import type { MessageQueue, QueuedMessage } from '../../chats/message-queue.ts';
import type { FileDiff } from '../../git/repository-changes.ts';
import type { RevertPreview, TaskChanges } from '../../git/task-changes.ts';
import type { LanguageToolStatus } from '../../language-tools/language-tools.ts';
import type { MessageSearchHit } from '../../search/message-search.ts';
import type { TaskSettings } from '../../tasks/task-settings.ts';

export interface AgentContract {
  listChats(): readonly ChatRecord[];
  /**
   * The whole history. With `newest`, a long one may be answered at once by just so many of its
   * last messages, as they are stored: whoever gets that many asks again for the whole.
   */
  messages(chatId: string, newest?: number): readonly MessageRecord[];
  /** One request id makes one chat with one first message, however often it is asked for. */
  startChat(
    settings: TaskSettings,
    text: string,
    attachments: readonly MessageAttachment[],
    requestId: string,
  ): ChatRecord;
  createChat(settings: TaskSettings, requestId?: string): ChatRecord;
  /** False: the chat was stopped first, and the message is nowhere but with the caller. */
  send(chatId: string, text: string, attachments: readonly MessageAttachment[]): boolean;
  stop(chatId: string): void;
  subagents(chatId: string): readonly SubagentRecord[];
  stopActivity(chatId: string, activityId: string): void;
  resend(chatId: string, messageId: string): void;
  /** What an undo of the request would put back. */
  revertPreview(chatId: string, messageId: string): RevertPreview;
  /** Undoes the request and all that followed; gives the files that stay as they are. */
  revert(chatId: string, messageId: string): readonly string[];
  unrevert(chatId: string): readonly string[];
  taskChanges(chatId: string): TaskChanges;
  taskDiff(chatId: string, folder: string, file: string): FileDiff;
  compact(chatId: string): void;
  languageToolStatus(chatId: string): LanguageToolStatus;
  /** The size of the downloaded language servers, in bytes. */
  languageServerCache(): number;
  /** How many were removed. */
  clearLanguageServerCache(): number;
  answerPermission(
    chatId: string,
    partId: string,
    decision: PermissionDecision,
    note?: string | null,
  ): void;
  answerQuestion(chatId: string, partId: string, answers: readonly (readonly string[])[]): void;
  dismissQuestion(chatId: string, partId: string): void;
  rename(chatId: string, title: string): void;
  pin(chatId: string, pinned: boolean): void;
  duplicate(chatId: string): ChatRecord;
  /** The chat of a task that the agent proposed in the part. */
  startProposal(chatId: string, partId: string): ChatRecord;
  /** Null: with the whole conversation. */
  fork(chatId: string, messageId: string | null): ChatRecord;
  archive(chatId: string, archived: boolean): void;
  /** The chat can be restored until it is purged. */
  remove(chatId: string): void;
  restore(chatId: string): void;
  purge(chatId: string): void;
  updateSettings(chatId: string, settings: TaskSettings, hostSelection?: string): void;
  search(query: string): readonly MessageSearchHit[];
  queues(): Readonly<Record<string, MessageQueue>> | null;
  enqueue(chatId: string, text: string, attachments: readonly MessageAttachment[]): QueuedMessage;
  editQueued(chatId: string, messageId: string, text: string): void;
  holdQueued(chatId: string, messageId: string, held: boolean): void;
  /** The receipt with which it can be undone for a while. */
  removeQueued(chatId: string, messageId: string): string | null;
  undoQueuedRemoval(chatId: string, messageId: string, receipt: string): void;
  moveQueued(chatId: string, messageId: string, index: number): void;
  clearQueue(chatId: string): void;
  resumeQueue(chatId: string): void;
  sendQueuedNow(chatId: string, messageId: string): void;
}
