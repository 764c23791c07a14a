/** Whether settings let the agent of a task do more than others do. */
import {
  APPROVAL_MODES,
  ISOLATION_LEVELS,
  NETWORK_MODES,
  type TaskFolder,
  type TaskSettings,
} from './task-settings.ts';

export type TaskAccess = Pick<
  TaskSettings,
  'folders' | 'isolation' | 'network' | 'approvals' | 'tools' | 'permissionRules'
>;

export function widensAccess(next: TaskAccess, current: TaskAccess): boolean {
  return (
    // The levels are listed from the least to the most.
    isHigher(ISOLATION_LEVELS, next.isolation, current.isolation) ||
    isHigher(APPROVAL_MODES, next.approvals, current.approvals) ||
    isHigher(NETWORK_MODES, next.network.mode, current.network.mode) ||
    (next.network.mode === 'allowlist' &&
      current.network.mode === 'allowlist' &&
      hasMore(next.network.allowlist, current.network.allowlist)) ||
    next.folders.some(folder => !current.folders.some(known => covers(known, folder))) ||
    hasMore(toolsOn(next), toolsOn(current)) ||
    // Rules overrule each other: whatever changes in them may allow more.
    JSON.stringify(next.permissionRules ?? []) !== JSON.stringify(current.permissionRules ?? [])
  );
}

function isHigher<Level>(levels: readonly Level[], next: Level, current: Level): boolean {
  return levels.indexOf(next) > levels.indexOf(current);
}

function hasMore(next: readonly string[], current: readonly string[]): boolean {
  return next.some(entry => !current.includes(entry));
}

function covers(known: TaskFolder, { path, mode }: TaskFolder): boolean {
  return known.path === path && (known.mode === 'rw' || mode === 'ro');
}

function toolsOn({ tools }: TaskAccess): readonly string[] {
  const { browser, computerUse, documents, servers = true, terminal = true, connectors } = tools;
  const switches = { browser, computerUse, documents, servers, terminal };
  const on = Object.entries(switches).flatMap(([name, isOn]) => (isOn ? [name] : []));
  return [...on, ...connectors.map(id => `connector ${id}`)];
}
