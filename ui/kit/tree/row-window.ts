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
    const follow = () => {
      const { top, height } = element.getBoundingClientRect();
      if (height === 0) return;
      const rowAt = (y: number) => ((y - top) / height) * count;
      const from = (Math.floor(rowAt(0) / STRIDE) - 1) * STRIDE;
      const to = (Math.ceil(rowAt(innerHeight) / STRIDE) + 1) * STRIDE;
      if (current?.from === from && current.to === to) return;
      current = { from, to };
      // Drawn in this very frame: otherwise a fast scroll would show blank rows.
      flushSync(() => setShown({ from, to }));
    };
    const listeners = new AbortController();
    const { signal } = listeners;
    document.addEventListener('scroll', follow, { capture: true, passive: true, signal });
    addEventListener('resize', follow, { signal });
    // Also tells when a hidden list is shown, or moves within its page.
    const sizes = new ResizeObserver(follow);
    sizes.observe(element);
    return () => {
      listeners.abort();
      sizes.disconnect();
    };
  }, [list, count]);

  return shown;
}
