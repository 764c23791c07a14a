import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { focusOverlay, pushOverlay } from './overlay-stack.ts';

/** Makes the component's root element an overlay for as long as it is mounted and not closing. */
export function useOverlay(
  root: RefObject<HTMLElement | null>,
  onClose: () => void,
  focusOnOpen = true,
  closing = false,
): void {
  const close = useEffectEvent(onClose);

  useLayoutEffect(() => {
    if (root.current && !closing) return pushOverlay(root.current, () => close());
  }, [root, closing]);

  useLayoutEffect(() => {
    if (root.current && focusOnOpen && !closing) focusOverlay(root.current);
  }, [root, focusOnOpen, closing]);
}
