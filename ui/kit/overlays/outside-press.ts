import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isForOverlayAbove, isOverlayChild } from './overlay-stack.ts';

/** Closes an open box at a press that is neither for it, nor for its anchor, nor for what stands above it. */
export function useOutsidePress(
  open: boolean,
  box: RefObject<HTMLElement | null>,
  anchor: RefObject<HTMLElement | null> | null,
  onClose: () => void,
): void {
  const press = useEffectEvent(({ target }: MouseEvent) => {
    if (!(target instanceof Node) || isOverlayChild(target)) return;
    const isOwn = [box, anchor].some(element => element?.current?.contains(target));
    if (!isOwn && !isForOverlayAbove(box.current, target)) onClose();
  });

  useEffect(() => {
    if (!open) return;
    const onPress = (event: MouseEvent) => press(event);
    document.addEventListener('mousedown', onPress, true);
    return () => document.removeEventListener('mousedown', onPress, true);
  }, [open]);
}
