import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { titleFromTask } from '../../../domain/chats/chat-titles.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';

/** What the window shows of a new chat until the host has made it, under the same id. */
export function provisionalChat(settings: TaskSettings, text: string): ChatRecord {
  const now = Date.now();
  return {
    id: `chat_req_${crypto.randomUUID().replaceAll('-', '')}`,
    title: titleFromTask(text),
    titleLabel: text.trim() === '' ? { kind: 'untitled' } : null,
    createdAt: now,
    updatedAt: now,
    pinned: false,
    cost: 0,
    status: 'idle',
    folder: settings.projectPath ?? settings.folders[0]?.path ?? null,
    settings,
  };
}
