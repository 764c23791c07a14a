import type { ReactNode } from 'react';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import './item-list.css';

interface ItemListProps {
  readonly label: string;
  readonly children: ReactNode;
}

/** What the user has made or granted, one below the other. */
export function ItemList({ label, children }: ItemListProps) {
  return (
    <ul className="item-list" aria-label={label}>
      {children}
    </ul>
  );
}

interface ItemProps {
  readonly icon?: IconName;
  readonly title: ReactNode;
  readonly description?: ReactNode;
  readonly className?: string | undefined;
  /** What can be done with it. */
  readonly children: ReactNode;
}

export function Item({ icon, title, description, className, children }: ItemProps) {
  return (
    <li className={classNames('item', className)}>
      {icon && <Icon name={icon} />}
      <div className="item-text">
        <div className="item-title">{title}</div>
        {description && <div className="setting-hint">{description}</div>}
      </div>
      {children}
    </li>
  );
}
