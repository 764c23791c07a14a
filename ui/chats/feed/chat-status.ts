import type { AppState } from '../../../src/application/app/app-state.ts';
import { chatById } from '../../../src/application/chats/stored-chats.ts';
import type { ChatStatus } from '../../../src/domain/chats/chat-records.ts';

/** In a chat that the window doesn't know, nothing is going on. */
export function chatStatus(state: AppState, chatId: string): ChatStatus {
  return chatById(state, chatId)?.status ?? 'idle';
}
