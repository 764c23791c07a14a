import type { ScheduledTask } from '../../chats/chat-records.ts';

export interface ScheduledContract {
  list(): readonly ScheduledTask[];
}
