import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';

/** Draws in the empty page of a fixture, effects and all: what a test sees there also hears its keys. */
export function draw(shown: ReactNode): void {
  const root = createRoot(document.getElementById('root') as HTMLElement);
  flushSync(() => root.render(shown));
}
