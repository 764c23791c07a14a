/** Edits one queued message at a time. It is held meanwhile, so that it isn't sent half written. */
import { useEffect, useRef, useState } from 'react';
import type { QueuedMessage } from '../../../src/domain/chats/message-queue.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';

export interface QueueEditing {
  /** The message whose editor is open. */
  readonly id: string | null;
  readonly busy: boolean;
  start(id: string): void;
  /** Without a text the message stays as it was. Answers whether the editor has closed. */
  finish(text?: string): Promise<boolean>;
}

export function useQueueEditing(chatId: string, items: readonly QueuedMessage[]): QueueEditing {
  const { chatQueue } = useApp();
  const { busy, run } = useAction({ exclusive: true });
  const [editedId, setEditedId] = useState<string | null>(null);
  /** Set before the host has answered: a second start in between is refused. */
  const held = useRef<string | null>(null);
  const edited = items.find(({ id }) => id === editedId);

  useEffect(() => {
    if (editedId === null || edited) return;
    held.current = null;
    setEditedId(null);
  }, [editedId, edited]);

  // A message that stayed held would keep the whole queue waiting, also when the page ends.
  useEffect(() => {
    const release = () => {
      if (held.current !== null) void chatQueue.holdQueued(chatId, held.current, false);
      held.current = null;
      setEditedId(null);
    };
    addEventListener('pagehide', release);
    return () => {
      removeEventListener('pagehide', release);
      release();
    };
  }, [chatQueue, chatId]);

  function start(id: string) {
    if (held.current !== null || busy) return;
    held.current = id;
    void run(
      () => chatQueue.holdQueued(chatId, id, true),
      taken => {
        const isHeld = chatQueue.queueOf(chatId).items.some(item => item.id === id && item.held);
        if (taken && isHeld) setEditedId(id);
        else held.current = null;
      },
    );
  }

  async function finish(text?: string) {
    if (!edited || held.current !== edited.id) return false;
    await run(async () => {
      const changed = text === edited.text ? undefined : text;
      const released = await chatQueue.finishQueuedEdit(chatId, edited.id, changed);
      if (!released || held.current !== edited.id) return;
      held.current = null;
      setEditedId(null);
    });
    return held.current === null;
  }

  return { id: edited?.id ?? null, busy, start, finish };
}
