import type { ReactNode } from 'react';
import './shelf-header.css';

interface ShelfHeaderProps {
  readonly title: string;
  readonly hint: string;
  readonly count?: number;
  /** The mark by which the search of the settings finds the shelf. */
  readonly searchTarget?: string;
  /** What can be done with all that lies there. */
  readonly children?: ReactNode;
}

export function ShelfHeader({ title, hint, count, searchTarget, children }: ShelfHeaderProps) {
  return (
    <div className="shelf-header">
      <div>
        <p className="setting-label" data-settings-search-target={searchTarget}>
          {title}
          {count !== undefined && ` ${count}`}
        </p>
        <p className="setting-hint">{hint}</p>
      </div>
      {children}
    </div>
  );
}
