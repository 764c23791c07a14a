/** Takes a message out of the queue, and offers for a moment to put it back. */
import { useEffect, useState } from 'react';
import { useApp } from '../../app/app-context.tsx';

const UNDO_MS = 5000;

export type RemovalPhase = 'pending' | 'undo-pending' | 'confirmed' | 'restoring' | 'retry';

export interface QueueRemovalLine {
  /** That of the last removal; null when there is nothing to say of it. */
  readonly phase: RemovalPhase | null;
  remove(id: string): void;
  undo(): void;
}

interface Attempt {
  readonly id: string;
  undoRequested: boolean;
  receipt?: string | undefined;
}

export function useQueueRemoval(chatId: string): QueueRemovalLine {
  const { chatQueue } = useApp();
  const [shown, setShown] = useState<{ attempt: Attempt; phase: RemovalPhase } | null>(null);

  useEffect(() => {
    if (shown?.phase !== 'confirmed' && shown?.phase !== 'retry') return;
    const timer = setTimeout(() => setShown(now => (now === shown ? null : now)), UNDO_MS);
    return () => clearTimeout(timer);
  }, [shown]);

  /** A late answer about an earlier removal leaves the line of a newer one alone. */
  const advance = (attempt: Attempt, phase: RemovalPhase | null) =>
    setShown(now => (now?.attempt === attempt ? phase && { attempt, phase } : now));

  async function restore(attempt: Attempt) {
    advance(attempt, 'restoring');
    const outcome = await chatQueue.restoreQueued(chatId, attempt.id, attempt.receipt);
    advance(attempt, outcome === 'retry' ? 'retry' : null);
  }

  async function remove(id: string) {
    const attempt: Attempt = { id, undoRequested: false };
    setShown({ attempt, phase: 'pending' });
    const removal = await chatQueue.removeQueued(chatId, id);
    // There is nothing to put back, and the notice of the failure must stay.
    if (!removal) return advance(attempt, null);
    attempt.receipt = removal.receipt;
    if (attempt.undoRequested) await restore(attempt);
    else advance(attempt, 'confirmed');
  }

  function undo() {
    if (shown?.phase === 'pending') {
      shown.attempt.undoRequested = true;
      advance(shown.attempt, 'undo-pending');
    } else if (shown?.phase === 'confirmed' || shown?.phase === 'retry') {
      void restore(shown.attempt);
    }
  }

  return { phase: shown?.phase ?? null, remove, undo };
}
