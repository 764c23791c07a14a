/** The host takes a message out of the queue a moment before the feed shows it. */
import { useEffect, useState } from 'react';
import type { AppState } from '../../src/application/app/app-state.ts';
import { EMPTY_QUEUE, type QueuedMessage } from '../../src/domain/chats/message-queue.ts';
import { useApp, useStore } from '../app/app-context.tsx';

/** One that was removed in another window looks the same, and never arrives. */
const ARRIVAL_WAIT_MS = 5000;

interface Leaving {
  readonly item: QueuedMessage;
  /** The user's last message in the feed when it left. */
  readonly follows: string | undefined;
}

/** The message that is on its way between the two. */
export function useLeavingMessage(chatId: string): QueuedMessage | null {
  const { store } = useApp();
  const [leaving, setLeaving] = useState<Leaving | null>(null);
  const isOnItsWay = useStore(
    state =>
      leaving !== null &&
      lastSaid(state, chatId) === leaving.follows &&
      !isQueued(state, chatId, leaving.item),
  );

  useEffect(
    () =>
      store.select(
        state => itemsOf(state, chatId),
        (_, before) => {
          const [item, ...others] = before.filter(one => !isQueued(store.get(), chatId, one));
          if (!item) return;
          // What the user removes here is gone from the tray before the host knows of it.
          const left = others.length === 0 && !isQueued(store.getAuthoritative(), chatId, item);
          setLeaving(left ? { item, follows: lastSaid(store.get(), chatId) } : null);
        },
      ),
    [store, chatId],
  );

  useEffect(() => {
    if (!leaving) return;
    const timer = setTimeout(() => setLeaving(null), ARRIVAL_WAIT_MS);
    return () => clearTimeout(timer);
  }, [leaving]);

  return leaving && isOnItsWay ? leaving.item : null;
}

function itemsOf({ queues }: AppState, chatId: string): readonly QueuedMessage[] {
  return (queues[chatId] ?? EMPTY_QUEUE).items;
}

function isQueued(state: AppState, chatId: string, { id }: QueuedMessage): boolean {
  return itemsOf(state, chatId).some(item => item.id === id);
}

function lastSaid({ messages }: AppState, chatId: string): string | undefined {
  return messages[chatId]?.findLast(({ role }) => role === 'user')?.id;
}
