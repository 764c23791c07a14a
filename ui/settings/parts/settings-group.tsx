import { type ReactNode, useId } from 'react';
import { classNames } from '../../kit/class-names.ts';
import { Badge } from '../../kit/status-marks.tsx';
import './settings-group.css';

interface SettingsGroupProps {
  readonly title: string;
  readonly hint?: string | undefined;
  /** How many things the group holds; nothing is said of none. */
  readonly count?: number | string | undefined;
  readonly className?: string;
  readonly children: ReactNode;
}

/** Settings of a section that belong together, under a heading. */
export function SettingsGroup({ title, hint, count, className, children }: SettingsGroupProps) {
  const id = useId();
  return (
    <section className={classNames('settings-group', className)} aria-labelledby={id}>
      <div className="settings-group-head">
        <h4 id={id}>{title}</h4>
        {count ? <Badge>{count}</Badge> : null}
      </div>
      {hint && <p className="settings-group-hint">{hint}</p>}
      {children}
    </section>
  );
}
