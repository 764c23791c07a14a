/** Finds chats by what the user types. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { foldText } from '../../domain/search/text-query.ts';

/** A chat can have a second name, such as its title in the language of the screens. */
export function filterChatsByText<Chat extends Pick<ChatRecord, 'title' | 'folder' | 'settings'>>(
  chats: readonly Chat[],
  query: string,
  otherLabel?: (chat: Chat) => string,
): readonly Chat[] {
  const wanted = foldText(query).trim();
  if (wanted === '') return [...chats];
  return chats.filter(chat => {
    const place = chat.folder ?? chat.settings.projectPath ?? '';
    const labels = otherLabel ? [chat.title, otherLabel(chat)] : [chat.title];
    return labels.some(label => foldText(`${label} ${place}`).includes(wanted));
  });
}
