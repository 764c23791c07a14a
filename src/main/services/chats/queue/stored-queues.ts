/** How the queue of a chat outlives the application: one settings row for each chat. */
import { isQueuedOnServer } from '../../../../domain/servers/server-tasks.ts';
import { migrateProfileRows } from '../../store/profile-rows.ts';
import { saveProfileSetting } from '../../store/profile-settings.ts';
import type { Store } from '../../store/store.ts';
import { QUEUE_ROW_PREFIX } from '../../store/stored-settings.ts';
import { type StoredMessageQueue, storedQueue, storedQueues } from './queue-readers.ts';
import { repairStoredQueue } from './queue-repair.ts';

/** Earlier versions kept the queues of all chats together. */
const LEGACY_KEY = 'messageQueues';

/** Null: nothing waits any more. */
export function saveStoredQueue(
  store: Store,
  chatId: string,
  queue: StoredMessageQueue | null,
): void {
  const key = QUEUE_ROW_PREFIX + chatId;
  if (queue) saveProfileSetting(store, key, queue);
  else store.deleteSetting(key);
}

/** The queues of the chats that are still there. What can't be read of them is kept beside. */
export function loadStoredQueues(store: Store): ReadonlyMap<string, StoredMessageQueue> {
  return store.atomic(() => {
    const queues = migrateProfileRows(store, LEGACY_KEY, QUEUE_ROW_PREFIX, {
      readRow(raw, chatId, markUnreadable) {
        const queue = storedQueue(raw, markUnreadable);
        // The next message of the chat would replace it.
        if (!queue) store.quarantineSetting(QUEUE_ROW_PREFIX + chatId);
        return queue;
      },
      readLegacy: storedQueues,
      repairPartialRow: repairStoredQueue,
    });
    for (const chatId of queues.keys()) {
      const chat = store.getChat(chatId);
      if (!chat || chat.deletedAt) saveStoredQueue(store, chatId, null);
      if (!chat || chat.deletedAt || isQueuedOnServer(chat)) queues.delete(chatId);
    }
    return queues;
  });
}
