import { type KeyboardEvent, useEffect, useRef, type WheelEvent } from 'react';

/**
 * Keeps the active tab in sight, lets the wheel move the strip sideways, and the keys go from tab to
 * tab.
 */
export function useTabStrip(active: string | null) {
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
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { altKey, ctrlKey, metaKey, nativeEvent, currentTarget, target } = event;
    if (altKey || ctrlKey || metaKey || nativeEvent.isComposing) return;
    const tabs = [...currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
    const from = tabs.indexOf(target as HTMLElement);
    const next = from < 0 ? undefined : tabAfter(event.key, from, tabs.length);
    if (next === undefined) return;
    event.preventDefault();
    tabs[next]?.focus();
    tabs[next]?.click();
  };
  return { ref, onWheel, onKeyDown };
}

function tabAfter(key: string, from: number, count: number): number | undefined {
  switch (key) {
    case 'ArrowRight':
      return (from + 1) % count;
    case 'ArrowLeft':
      return (from - 1 + count) % count;
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return undefined;
  }
}
