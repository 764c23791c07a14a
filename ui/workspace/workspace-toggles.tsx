import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { shownPane, WORKSPACE_PANES } from './panes.ts';
import './workspace-toggles.css';

/** The buttons of the title bar that open and close the panes beside the task. */
export function WorkspaceToggles() {
  const t = useT();
  const app = useApp();
  const open = useStore(({ ui }) =>
    ui.workspaceOpen && ui.view === 'task' ? ui.workspaceTab : null,
  );
  const panes = (Object.keys(WORKSPACE_PANES) as (keyof typeof WORKSPACE_PANES)[])
    .map(shownPane)
    .filter(pane => pane !== undefined);
  return (
    <div className="workspace-toggles" role="toolbar" aria-label={t('workspace.title')}>
      {panes.map(({ tab, icon, label }) => (
        <IconButton
          key={tab}
          size="sm"
          icon={icon}
          label={t(label)}
          active={tab === open}
          onClick={() => app.workspace.toggleWorkspace(tab)}
        />
      ))}
    </div>
  );
}
