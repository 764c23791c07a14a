import { useEffect, useEffectEvent } from 'react';
import { useApp } from '../../app/app-context.tsx';

/** Saves what is still unsaved when the editor goes, whatever closes it. */
export function useSaveOnClose(
  pendingText: () => string | null,
  save: (text: string) => Promise<boolean>,
): void {
  const { toasts } = useApp();
  const saveLast = useEffectEvent(async () => {
    const text = pendingText();
    if (text === null) return;
    try {
      if (await save(text)) toasts.toastKey('memory.savedOnClose');
    } catch (error) {
      toasts.report(error);
    }
  });
  useEffect(() => () => void saveLast(), []);
}
