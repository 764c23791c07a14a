import type { MessageRecord } from '../../domain/chats/chat-records.ts';
import { isUntitled } from '../../domain/chats/chat-titles.ts';
import type { AppState } from '../app/app-state.ts';
import type { AppStore } from '../app/app-store.ts';
import { chatById, patchChat } from './stored-chats.ts';

/**
 * Shows a chat as running from the moment a message is sent to it, until the host tells how the turn
 * goes on. Gives the function that takes this away: nothing of it is ever stored.
 */
export function showRunning(store: AppStore, chatId: string, holds: () => boolean): () => void {
  const before = chatById(store.get(), chatId);
  const earlier = new Set(store.get().messages[chatId]?.map(({ id }) => id));
  const endsTurn = (message: MessageRecord) =>
    message.role === 'assistant' &&
    !earlier.has(message.id) &&
    message.status !== 'running' &&
    message.status !== 'awaiting';
  const isShown = (state: AppState) => {
    const chat = chatById(state, chatId);
    if (!chat || !holds() || chat.status === 'awaiting') return false;
    if (chat.status === 'error' && chat.updatedAt > (before?.updatedAt ?? 0)) return false;
    return !state.messages[chatId]?.some(endsTurn);
  };
  // The list of chats stays the same object while an answer streams.
  return store.projectOn(
    state => (isShown(state) ? state.chats : null),
    chats => {
      const chat = chats && chatById({ chats }, chatId);
      if (!chat) return {};
      // The host names a new chat only once it has the message.
      const { title, titleLabel = null } = before ?? chat;
      const named = isUntitled(chat) && title !== chat.title ? { title, titleLabel } : {};
      return patchChat({ chats }, chatId, { ...named, status: 'running' });
    },
  ).rollback;
}
