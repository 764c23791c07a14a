import { type RefObject, useEffect, useEffectEvent } from 'react';

/** Escape inside the element is for the element, and not for the overlay around it. */
export function useOwnEscape(element: RefObject<HTMLElement | null>, onEscape: () => void): void {
  const leave = useEffectEvent(onEscape);
  useEffect(() => {
    const node = element.current;
    // Of the page itself: the overlay listens so too, and would be closed before React hears of the key.
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      event.preventDefault();
      event.stopPropagation();
      leave();
    };
    node?.addEventListener('keydown', onKey);
    return () => node?.removeEventListener('keydown', onKey);
  }, [element]);
}
