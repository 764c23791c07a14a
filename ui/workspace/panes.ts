/**
 * The panes of the panel beside a task. A new one is one entry here: it then has a button in the title
 * bar, in this order, and is drawn while `ui.workspaceTab` names it.
 */
import { type ComponentType, lazy } from 'react';
import type { TextKey } from '../../src/application/texts/translator.ts';
import type { WorkspaceTab } from '../../src/application/workspace/workspace-tabs.ts';
import type { IconName } from '../kit/icon-paths.ts';
import type { PaneProps } from './pane-props.ts';

export interface WorkspacePane {
  readonly label: TextKey;
  readonly icon: IconName;
  /** Reads what it needs from the store. Give it as `lazy(() => import(…))`. */
  readonly Pane: ComponentType<PaneProps>;
  /** Has something to show of a task on a server also before it starts there. */
  readonly beforeStart?: true;
}

export const WORKSPACE_PANES: { readonly [Tab in WorkspaceTab]?: WorkspacePane } = {
  files: {
    label: 'workspace.files',
    icon: 'folder',
    Pane: lazy(() => import('./files/files-pane.tsx')),
  },
  changes: {
    label: 'workspace.changes',
    icon: 'gitBranch',
    Pane: lazy(() => import('./changes/changes-pane.tsx')),
  },
  browser: {
    label: 'workspace.browser',
    icon: 'globe',
    Pane: lazy(() => import('./browser/browser-pane.tsx')),
  },
  terminal: {
    label: 'workspace.terminal',
    icon: 'terminal',
    Pane: lazy(() => import('./terminal/terminal-pane.tsx')),
  },
  results: {
    label: 'workspace.results',
    icon: 'layers',
    Pane: lazy(() => import('./results/results-pane.tsx')),
    beforeStart: true,
  },
  environment: {
    label: 'workspace.environment',
    icon: 'box',
    Pane: lazy(() => import('./environment/environment-pane.tsx')),
    beforeStart: true,
  },
};

export interface ShownPane extends WorkspacePane {
  readonly tab: WorkspaceTab;
}

/** Undefined while the pane isn't built. */
export function shownPane(tab: WorkspaceTab): ShownPane | undefined {
  const pane = WORKSPACE_PANES[tab];
  return pane && { ...pane, tab };
}
