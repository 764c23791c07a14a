/** Chats and messages with nothing in them but what a test is about. */
import type {
  AssistantMessage,
  ChatRecord,
  DecisionRecord,
  UserMessage,
} from '../../../src/domain/chats/chat-records.ts';
import type { PermissionPart } from '../../../src/domain/chats/message-parts.ts';
import type { QueuedMessage } from '../../../src/domain/chats/message-queue.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';

export function chat(id: string, fields: Partial<ChatRecord> = {}): ChatRecord {
  return {
    id,
    title: id,
    createdAt: 0,
    updatedAt: 0,
    pinned: false,
    folder: null,
    status: 'idle',
    settings: DEFAULT_TASK_SETTINGS,
    ...fields,
  };
}

export function question(id: string, text: string, createdAt = 0): UserMessage {
  return { id, role: 'user', createdAt, text, attachments: [] };
}

/** Its text is its id too. */
export function queued(text: string): QueuedMessage {
  return { id: text, text, attachments: [], createdAt: 0 };
}

export function answer(id: string, markdown: string): AssistantMessage {
  return {
    id,
    role: 'assistant',
    createdAt: 0,
    modelId: 'model',
    parts: [{ type: 'text', id: 'text', markdown }],
    status: 'done',
    usage: null,
    error: null,
  };
}

/** Waits for the user's leave. */
export function permission(fields: Partial<PermissionPart> = {}): PermissionPart {
  return {
    type: 'permission',
    id: 'p',
    action: 'Run',
    resource: '',
    detail: '',
    kind: 'shell',
    outsideSandbox: false,
    decision: null,
    note: '',
    ...fields,
  };
}

/** A question that nobody could answer any more. */
export function decisionRecord(id: string, chatId: string, endedAt: number): DecisionRecord {
  return {
    id,
    chatId,
    chatTitle: chatId,
    folder: null,
    kind: 'question',
    title: id,
    askedAt: 0,
    endedAt,
    outcome: 'expired',
    answer: [],
    by: null,
  };
}
