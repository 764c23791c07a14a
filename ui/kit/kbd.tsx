import type { ReactNode } from 'react';
import './kbd.css';

/** One key; a shortcut takes one for each. */
export function Kbd({ children }: { readonly children: ReactNode }) {
  return <kbd className="kbd">{children}</kbd>;
}
