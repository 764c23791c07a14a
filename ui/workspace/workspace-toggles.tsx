import type { UiState } from '../../src/application/app/ui-state.ts';
import type { WorkspaceTab } from '../../src/application/workspace/workspace-tabs.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { shownPane, WORKSPACE_PANES } from './panes.ts';
import './workspace-toggles.css';

/** The buttons of the title bar that open and close the panes beside the task. */
export function WorkspaceToggles() {
  const t = useT();
  const app = useApp();
  const open = useStore(({ ui }) => openTab(ui));
  const isPeer = useStore(({ ui }) => ui.view === 'peer');
  const panes = (Object.keys(WORKSPACE_PANES) as (keyof typeof WORKSPACE_PANES)[])
    .map(shownPane)
    .filter(pane => pane !== undefined)
    .filter(({ tab }) => !isPeer || tab === 'changes' || tab === 'results');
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

function openTab(ui: UiState): WorkspaceTab | null {
  if (ui.view === 'task') return ui.workspaceOpen ? ui.workspaceTab : null;
  if (ui.peerChangesOpen) return 'changes';
  return ui.peerResultsOpen ? 'results' : null;
}
