import { useEffect, useEffectEvent } from 'react';

/** Hears every key that is pressed in the window and that nobody kept to themselves. */
export function useWindowKeys(onKeyDown: (event: KeyboardEvent) => void, enabled = true): void {
  const press = useEffectEvent(onKeyDown);
  useEffect(() => {
    if (!enabled) return;
    const listener = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [enabled]);
}
