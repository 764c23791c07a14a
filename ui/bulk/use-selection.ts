import { useState } from 'react';
import {
  rangeSelection,
  type SelectionState,
  selectionState,
  setMany,
} from '../../src/application/bulk/bulk-selection.ts';

export interface Selection {
  /** The rows show their boxes. */
  readonly selecting: boolean;
  /** The selected rows as the list shows them. */
  readonly ids: readonly string[];
  /** How many rows the list has. */
  readonly total: number;
  has(id: string): boolean;
  clear(): void;
  toggle(id: string, range?: boolean): void;
  set(ids: readonly string[], selected: boolean): void;
  selectAll(): void;
  /** Of a group of rows. */
  state(ids: readonly string[]): SelectionState;
}

interface Selected {
  readonly selecting: boolean;
  readonly ids: ReadonlySet<string>;
  /** The row that was clicked last: a range begins there. */
  readonly anchor: string | null;
}

const NOTHING: Selected = { selecting: false, ids: new Set(), anchor: null };

/** The selection in a list of these rows, given in the order in which they are shown. */
export function useSelection(ids: readonly string[]): Selection {
  const [kept, setSelected] = useState(NOTHING);
  const selected = withoutMissing(kept, ids);
  // Rows that left the list must not come back selected.
  if (selected !== kept) setSelected(selected);

  const set = (changed: readonly string[], on: boolean) =>
    setSelected(({ ids: before, anchor }) => ({
      selecting: true,
      ids: setMany(before, changed, on),
      anchor,
    }));
  return {
    selecting: selected.selecting,
    ids: ids.filter(id => selected.ids.has(id)),
    total: ids.length,
    has: id => selected.ids.has(id),
    clear: () => setSelected(NOTHING),
    toggle: (id, range = false) =>
      setSelected(({ ids: before, anchor }) => {
        const targets = range ? rangeSelection(ids, anchor, id) : [id];
        return { selecting: true, ids: setMany(before, targets, !before.has(id)), anchor: id };
      }),
    set,
    selectAll: () => set(ids, true),
    state: group => selectionState(group, selected.ids),
  };
}

function withoutMissing(selected: Selected, ids: readonly string[]): Selected {
  const listed = new Set(ids);
  const kept = [...selected.ids].filter(id => listed.has(id));
  const isAnchorListed = selected.anchor === null || listed.has(selected.anchor);
  if (isAnchorListed && kept.length === selected.ids.size) return selected;
  return { ...selected, ids: new Set(kept), anchor: isAnchorListed ? selected.anchor : null };
}
