/** The files that are open beside a chat. */

export const FILE_TABS_MAX = 12;

export interface FileTabs {
  readonly tabs: readonly string[];
  readonly active: string | null;
}

export const EMPTY_FILE_TABS: FileTabs = { tabs: [], active: null };

/** The oldest tabs make room. */
export function tabsAfterOpen({ tabs }: FileTabs, path: string): FileTabs {
  if (tabs.includes(path)) return { tabs, active: path };
  return { tabs: [...tabs, path].slice(-FILE_TABS_MAX), active: path };
}

/** The tab that moves into the place of the active one becomes active, at the end its neighbour. */
export function tabsAfterClose(open: FileTabs, path: string): FileTabs {
  const place = open.tabs.indexOf(path);
  if (place < 0) return open;
  const tabs = open.tabs.toSpliced(place, 1);
  const active = open.active === path ? (tabs[place] ?? tabs.at(-1) ?? null) : open.active;
  return { tabs, active };
}

export function tabsToClose(
  { tabs }: FileTabs,
  path: string,
  which: 'this' | 'right' | 'left' | 'all',
): readonly string[] {
  const place = tabs.indexOf(path);
  if (place < 0) return [];
  if (which === 'this') return [path];
  if (which === 'right') return tabs.slice(place + 1);
  return which === 'left' ? tabs.slice(0, place) : tabs;
}

/** The preferred tab takes the place of an active one that is closed, else the nearest, the right one first. */
export function tabsAfterCloseMany(
  open: FileTabs,
  closing: readonly string[],
  preferred?: string,
): FileTabs {
  const remains = (path: string) => !closing.includes(path);
  const tabs = open.tabs.filter(remains);
  if (tabs.length === open.tabs.length) return open;
  const place = open.active === null ? 0 : open.tabs.indexOf(open.active);
  const nearest =
    open.tabs.slice(place).find(remains) ?? open.tabs.slice(0, place).findLast(remains);
  const candidates = [open.active, preferred, nearest];
  return { tabs, active: candidates.find(path => path && tabs.includes(path)) ?? null };
}

/** Follows a file or folder that got another path; null for one that was removed. */
export function tabsAfterRetarget(open: FileTabs, from: string, to: string | null): FileTabs {
  const isAffected = (path: string) => path === from || isBelow(path, from);
  if (to === null) return open.tabs.filter(isAffected).reduce(tabsAfterClose, open);
  const moved = (path: string) => (isAffected(path) ? to + path.slice(from.length) : path);
  return {
    tabs: [...new Set(open.tabs.map(moved))],
    active: open.active === null ? null : moved(open.active),
  };
}

export function isBelow(path: string, folder: string): boolean {
  return path.startsWith(folder) && /^[\\/]/.test(path.slice(folder.length));
}
