/** A page that takes the place of a task: its heading, and under it what scrolls with it. */
import type { ReactNode } from 'react';
import { classNames } from './class-names.ts';
import './page.css';

interface PageProps {
  readonly title: ReactNode;
  /** Before the title. */
  readonly mark?: ReactNode;
  /** What can be done on the page, at the end of the heading's line. */
  readonly actions?: ReactNode;
  readonly className?: string;
  readonly children: ReactNode;
}

export function Page({ title, mark, actions, className, children }: PageProps) {
  return (
    <div className={classNames('page', className)}>
      <div className="page-column">
        <header className="page-head">
          {mark}
          <h1>{title}</h1>
          {actions && <div className="page-actions">{actions}</div>}
        </header>
        {children}
      </div>
    </div>
  );
}
