import type { ReactNode } from 'react';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-paths.ts';
import './empty-state.css';

interface PaneEmptyProps {
  readonly icon?: IconName | undefined;
  readonly title?: ReactNode;
  readonly hint?: ReactNode;
  /** What the user can do about it. */
  readonly children?: ReactNode;
}

interface EmptyStateProps extends PaneEmptyProps {
  readonly className?: string;
  readonly iconSize?: number;
  readonly role?: string | undefined;
}

export function EmptyState({
  className = 'page-empty',
  icon,
  iconSize = 20,
  title,
  hint,
  role,
  children,
}: EmptyStateProps) {
  return (
    <div className={className} role={role}>
      {icon && <Icon name={icon} size={iconSize} />}
      {title && <strong>{title}</strong>}
      {hint && <p>{hint}</p>}
      {children}
    </div>
  );
}

export function PaneEmpty(props: PaneEmptyProps) {
  return <EmptyState {...props} className="pane-empty" iconSize={22} />;
}
