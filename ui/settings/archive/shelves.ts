/** The chats that were taken off the lists, by where they lie. */
import { chatArchiveState } from '../../../src/application/chats/chat-list.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';

export type Shelf = 'archived' | 'deleted';

/** The last that was put there comes first. */
export function chatsOnShelf(chats: readonly ChatRecord[], shelf: Shelf): readonly ChatRecord[] {
  const since = ({ archivedAt, deletedAt }: ChatRecord) =>
    (shelf === 'archived' ? archivedAt : deletedAt) ?? 0;
  return chats.filter(chat => chatArchiveState(chat) === shelf).sort((a, b) => since(b) - since(a));
}

export function shelvedAt({ archivedAt, deletedAt, updatedAt }: ChatRecord): number {
  return deletedAt || archivedAt || updatedAt;
}
