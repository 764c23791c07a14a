/** A line of the sidebar: one button that the arrow keys reach, and further ones at its end. */
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../kit/class-names.ts';
import './sidebar-row.css';

interface SidebarRowProps extends ComponentProps<'button'> {
  readonly active?: boolean;
  /** How many levels it stands under another row. */
  readonly depth?: number;
  /** Always shown. */
  readonly toggle?: ReactNode;
  /** Shown while the pointer or the keyboard is at the row. */
  readonly actions?: ReactNode;
}

export function SidebarRow({ active, depth = 0, toggle, actions, ...button }: SidebarRowProps) {
  return (
    <div
      className={classNames('sidebar-row', active && 'is-active')}
      style={{ '--sidebar-depth': depth }}
    >
      <button
        type="button"
        className="sidebar-row-main"
        aria-current={active ? 'page' : undefined}
        {...button}
      />
      {actions && <span className="sidebar-row-actions">{actions}</span>}
      {toggle}
    </div>
  );
}
