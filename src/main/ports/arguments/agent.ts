import { CHAT_TITLE_LIMIT } from '../../../domain/chats/chat-titles.ts';
import { MESSAGE_TEXT_MAX, PERMISSION_NOTE_MAX } from '../../../domain/chats/message-limits.ts';
import { type FamilyParsers, nullable, optional } from '../argument-parser.ts';
import { attachments } from '../validators/attachments.ts';
import { decision, questionAnswers, queueIndex, searchQuery } from '../validators/chats.ts';
import { repoPath } from '../validators/git.ts';
import { hostPath, integer, str } from '../validators/ipc-validate.ts';
import { chatId, flag, identifier, requestId, text } from '../validators/port-parsers.ts';
import { taskSettings } from '../validators/task-settings.ts';

/** Chats of servers have ids that name no folder here. */
const anyChat = identifier('chatId');
const messageId = identifier('messageId');
const partId = identifier('partId');
const queuedMessage = identifier('queued message');
const messageText = text(MESSAGE_TEXT_MAX);

export const AGENT_ARGUMENTS = {
  listChats: [],
  messages: [anyChat, optional(messageCount)],
  startChat: [taskSettings, messageText, attachments, requestId],
  createChat: [taskSettings, optional(requestId)],
  send: [anyChat, messageText, attachments],
  stop: [anyChat],
  subagents: [anyChat],
  stopActivity: [anyChat, identifier('activityId')],
  resend: [anyChat, messageId],
  revertPreview: [anyChat, messageId],
  revert: [anyChat, messageId],
  unrevert: [anyChat],
  taskChanges: [chatId],
  taskDiff: [chatId, projectFolder, repoPath],
  compact: [anyChat],
  languageToolStatus: [anyChat],
  languageServerCache: [],
  clearLanguageServerCache: [],
  answerPermission: [anyChat, partId, decision, permissionNote],
  answerQuestion: [anyChat, partId, questionAnswers],
  dismissQuestion: [anyChat, partId],
  rename: [anyChat, text(CHAT_TITLE_LIMIT, 'title')],
  pin: [anyChat, flag('pinned')],
  duplicate: [anyChat],
  startProposal: [anyChat, partId],
  fork: [anyChat, nullable(messageId)],
  archive: [anyChat, flag('archived')],
  remove: [anyChat],
  restore: [anyChat],
  purge: [anyChat],
  updateSettings: [anyChat, taskSettings, optional(requestId)],
  search: [searchQuery],
  queues: [],
  enqueue: [anyChat, messageText, attachments],
  editQueued: [anyChat, queuedMessage, messageText],
  holdQueued: [anyChat, queuedMessage, flag('held')],
  removeQueued: [anyChat, queuedMessage],
  undoQueuedRemoval: [anyChat, queuedMessage, identifier('queue removal receipt')],
  moveQueued: [anyChat, queuedMessage, queueIndex],
  clearQueue: [anyChat],
  resumeQueue: [anyChat],
  sendQueuedNow: [anyChat, queuedMessage],
} as const satisfies FamilyParsers<'agent'>;

function projectFolder(value: unknown): string {
  return hostPath(value, 'folder');
}

function messageCount(value: unknown): number {
  return integer(value, 1, Number.MAX_SAFE_INTEGER, 'message count');
}

function permissionNote(value: unknown): string {
  return str(value ?? '', 'note', PERMISSION_NOTE_MAX);
}
