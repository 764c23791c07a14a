/** One chat among those of the state. */

import type { ChatRecord, ChatStatus } from '../../domain/chats/chat-records.ts';
import type { AppState } from '../app/app-state.ts';
import type { StateChange } from '../app/app-store.ts';

type Chats = Pick<AppState, 'chats'>;

export function chatById({ chats }: Chats, chatId: string | null): ChatRecord | undefined {
  return chats.find(({ id }) => id === chatId);
}

/** Nothing can be sent to a chat that is gone or deleted. */
export function undeletedChat(state: Chats, chatId: string | null): ChatRecord | undefined {
  const chat = chatById(state, chatId);
  return chat?.deletedAt ? undefined : chat;
}

export function patchChat(
  { chats }: Chats,
  chatId: string,
  patch: Partial<ChatRecord>,
): StateChange {
  return { chats: chats.map(chat => (chat.id === chatId ? { ...chat, ...patch } : chat)) };
}

/** In a chat that the window doesn't know, nothing is going on. */
export function chatStatus(state: AppState, chatId: string): ChatStatus {
  return chatById(state, chatId)?.status ?? 'idle';
}
