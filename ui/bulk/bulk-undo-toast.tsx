import { useEffect, useEffectEvent } from 'react';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';

const SHOWN_MS = 6000;

export interface BulkToast {
  /** When it was made: a new one is shown for its full time. */
  readonly id: number;
  readonly text: string;
  readonly undo?: (() => void) | undefined;
}

interface BulkUndoToastProps {
  readonly toast: BulkToast | null;
  readonly onClose: () => void;
}

/** Tells what an action has done, and for a moment takes it back. */
export function BulkUndoToast({ toast, onClose }: BulkUndoToastProps) {
  const t = useT();
  const close = useEffectEvent(onClose);
  const id = toast?.id;
  useEffect(() => {
    if (id === undefined) return undefined;
    const timer = setTimeout(() => close(), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [id]);
  if (!toast) return null;
  const { text, undo } = toast;
  return (
    <div className="bulk-toast" role="status" aria-live="polite">
      <span>{text}</span>
      {undo && (
        <Button
          variant="text"
          size="sm"
          onClick={() => {
            undo();
            onClose();
          }}
        >
          {t('bulk.undo')}
        </Button>
      )}
    </div>
  );
}
