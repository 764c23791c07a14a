/** Which rows of a list are selected, and what an action over them has done. */

export type SelectionState = 'true' | 'false' | 'mixed';

/** The rows from the one clicked before to the one clicked now; that one alone without the other. */
export function rangeSelection(
  ids: readonly string[],
  anchor: string | null,
  clicked: string,
): readonly string[] {
  const end = ids.indexOf(clicked);
  if (end < 0) return [];
  const start = anchor === null ? -1 : ids.indexOf(anchor);
  return start < 0 ? [clicked] : ids.slice(Math.min(start, end), Math.max(start, end) + 1);
}

export function selectionState(
  ids: readonly string[],
  selected: ReadonlySet<string>,
): SelectionState {
  const count = ids.filter(id => selected.has(id)).length;
  if (count === 0) return 'false';
  return count === ids.length ? 'true' : 'mixed';
}

export function setMany(
  selected: ReadonlySet<string>,
  ids: readonly string[],
  on: boolean,
): ReadonlySet<string> {
  if (on) return new Set([...selected, ...ids]);
  return new Set([...selected].filter(id => !ids.includes(id)));
}

export function splitDone<Item>(
  items: readonly Item[],
  done: readonly Item[],
  idOf: (item: Item) => string,
): { readonly done: readonly Item[]; readonly failed: readonly Item[] } {
  const ids = new Set(done.map(idOf));
  return {
    done: items.filter(item => ids.has(idOf(item))),
    failed: items.filter(item => !ids.has(idOf(item))),
  };
}

export function applicableItems<Item>(
  { can }: { readonly can?: (item: Item) => boolean },
  items: readonly Item[],
): readonly Item[] {
  return can ? items.filter(can) : items;
}
