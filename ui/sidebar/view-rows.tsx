/** The rows that lead to the pages beside the tasks; collapsed, only their icons. */
import type { AppView } from '../../src/application/app/ui-state.ts';
import { useApp, useHomeApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { VIEWS, type ViewRow } from '../frame/views.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { Badge, Dot } from '../kit/status-marks.tsx';
import { SidebarRow } from './sidebar-row.tsx';
import './view-rows.css';

const ROWS = Object.entries(VIEWS).flatMap(([view, { row }]) =>
  row ? [{ view: view as AppView, row }] : [],
);

export function ViewRows({ compact = false }: { readonly compact?: boolean }) {
  const { capabilities } = useHomeApp();
  return ROWS.filter(({ row }) => row.isOffered?.(capabilities) !== false).map(({ view, row }) => (
    <ViewButton key={view} view={view} row={row} compact={compact} />
  ));
}

interface ViewButtonProps {
  readonly view: AppView;
  readonly row: ViewRow;
  readonly compact: boolean;
}

function ViewButton({ view, row, compact }: ViewButtonProps) {
  const { icon, useCount = useNothing, urgent = false, Activity } = row;
  const t = useT();
  const app = useApp();
  const active = useStore(({ ui }) => ui.view === view);
  const count = useCount();
  const label = t(row.label);
  const shared = { active, onClick: () => (row.open ? row.open(app) : app.showView(view)) };
  if (compact) {
    const isMarked = urgent && count > 0;
    return (
      <span className="view-icon">
        <IconButton icon={icon} label={isMarked ? `${label}: ${count}` : label} {...shared} />
        {isMarked && <Dot tone="warn" />}
        {Activity && <Activity compact />}
      </span>
    );
  }
  return (
    <SidebarRow {...shared}>
      <Icon name={icon} />
      <span className="view-label">{label}</span>
      {Activity && <Activity compact={false} />}
      {count > 0 && (urgent ? <Badge tone="warn">{count}</Badge> : <Count>{count}</Count>)}
    </SidebarRow>
  );
}

function Count({ children }: { readonly children: number }) {
  return <span className="sidebar-row-mark">{children}</span>;
}

function useNothing(): number {
  return 0;
}
