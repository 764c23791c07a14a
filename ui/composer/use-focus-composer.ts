/** The composer is where the keyboard rests: other parts of the page send it back there. */
import { useCallback, useEffect } from 'react';
import { useApp } from '../app/app-context.tsx';

export function useFocusComposer(): () => void {
  const { store } = useApp();
  return useCallback(
    () => store.patch(({ ui }) => ({ ui: { ...ui, composerFocus: ui.composerFocus + 1 } })),
    [store],
  );
}

/** For what disappears once it is dealt with, and would leave the focus nowhere. */
export function useFocusComposerAfterwards(): void {
  const focusComposer = useFocusComposer();
  useEffect(
    () => () => {
      if (document.activeElement === document.body) focusComposer();
    },
    [focusComposer],
  );
}
