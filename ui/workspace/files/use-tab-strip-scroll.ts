import { useEffect, useRef, type WheelEvent } from 'react';

/** Keeps the active tab in sight, and lets the wheel move the strip sideways. */
export function useTabStripScroll(active: string | null) {
  const ref = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (active === null) return;
    const name = ref.current?.querySelector('[role="tab"][aria-selected="true"]');
    // With the button that closes it.
    name?.parentElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [active]);
  const onWheel = ({ currentTarget, deltaX, deltaY }: WheelEvent<HTMLElement>) => {
    if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY;
  };
  return { ref, onWheel };
}
