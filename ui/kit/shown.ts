import type { ReactNode } from 'react';

/** False for content that draws nothing, so that no empty label takes up room. */
export function isShown(children: ReactNode): boolean {
  return children !== undefined && children !== null && children !== '' && children !== false;
}
