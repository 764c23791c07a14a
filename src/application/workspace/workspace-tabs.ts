/** The panes of the panel beside a task, in the order of their buttons. */
export type WorkspaceTab = 'files' | 'changes' | 'browser' | 'terminal' | 'results' | 'environment';
