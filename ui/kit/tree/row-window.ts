/** Which rows of a long list are near the screen, for rows that are all equally high. */
import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

/** The window moves by so many rows at a time, and reaches as far beyond the screen. */
const STRIDE = 8;

interface RowWindow {
  readonly from: number;
  readonly to: number;
}

/** The list is as high as all of its rows together. */
export function useRowWindow(list: RefObject<HTMLElement | null>, count: number): RowWindow {
  const [shown, setShown] = useState<RowWindow>({ from: 0, to: 6 * STRIDE });

  useEffect(() => {
    const element = list.current;
    if (!element || count === 0) return;
    let current: RowWindow | undefined;
    let rest: ReturnType<typeof setTimeout> | undefined;
    const follow = () => {
      const { top, height } = element.getBoundingClientRect();
      if (height === 0) return;
      const rowAt = (y: number) => ((y - top) / height) * count;
      const first = rowAt(0);
      const last = rowAt(innerHeight);
      const from = (Math.floor(first / STRIDE) - 1) * STRIDE;
      const to = (Math.ceil(last / STRIDE) + 1) * STRIDE;
      if (current?.from === from && current.to === to) return;
      // A jump draws every row anew: those beyond the screen come after the frame.
      const isJump = current !== undefined && (to <= current.from || current.to <= from);
      const next = isJump ? { from: Math.floor(first), to: Math.ceil(last) } : { from, to };
      current = next;
      // Drawn in this very frame: otherwise a fast scroll would show blank rows.
      flushSync(() => setShown(next));
      clearTimeout(rest);
      if (isJump) rest = setTimeout(follow);
    };
    const listeners = new AbortController();
    const { signal } = listeners;
    document.addEventListener('scroll', follow, { capture: true, passive: true, signal });
    addEventListener('resize', follow, { signal });
    // Also tells when a hidden list is shown, or moves within its page.
    const sizes = new ResizeObserver(follow);
    sizes.observe(element);
    return () => {
      clearTimeout(rest);
      listeners.abort();
      sizes.disconnect();
    };
  }, [list, count]);

  return shown;
}
