/** Rows under a head that folds them. */
import type { ReactNode } from 'react';
import { useApp, useStore } from '../app/app-context.tsx';
import { Icon } from '../kit/icon.tsx';
import './sidebar-group.css';

interface SidebarGroupProps {
  readonly title: string;
  /** Where the window remembers that the group is folded. */
  readonly flag: 'projectsCollapsed' | 'recentCollapsed';
  readonly action?: ReactNode;
  readonly children: ReactNode;
}

export function SidebarGroup({ title, flag, action, children }: SidebarGroupProps) {
  const app = useApp();
  const collapsed = useStore(state => state.ui[flag]);
  return (
    <section className="sidebar-group" aria-label={title}>
      <div className="sidebar-group-head">
        <button
          type="button"
          className="sidebar-group-toggle"
          aria-expanded={!collapsed}
          onClick={() => app.patchUi({ [flag]: !collapsed })}
        >
          {title}
          <Icon name={collapsed ? 'chevronRight' : 'chevronDown'} size={12} />
        </button>
        {action}
      </div>
      {!collapsed && children}
    </section>
  );
}
