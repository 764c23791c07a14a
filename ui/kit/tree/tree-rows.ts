/** The rows of a tree, and how the keys move among them. */

export interface TreeRow {
  readonly key: string;
  /** From 1. */
  readonly level: number;
  /** Absent on a row that can't hold others. */
  readonly open?: boolean | undefined;
  /** A remark among the rows: the keys pass over it. */
  readonly isNote?: true;
}

/**
 * The row to which a key leads. The row itself is to be pressed: a folder opens or closes. Undefined for
 * a key that means nothing here.
 */
export function rowAfterKey<Row extends TreeRow>(
  key: string,
  rows: readonly Row[],
  index: number,
): Row | undefined {
  const row = rows[index];
  if (!row) return undefined;
  const isRow = (other: TreeRow) => !other.isNote;
  const next = rows.slice(index + 1).find(isRow);
  const before = rows.slice(0, index);
  switch (key) {
    case 'Enter':
    case ' ':
      return row;
    case 'ArrowDown':
      return next ?? undefined;
    case 'ArrowUp':
      return before.findLast(isRow);
    case 'Home':
      return rows.find(isRow);
    case 'End':
      return rows.findLast(isRow);
    case 'ArrowRight':
      if (row.open === false) return row;
      return row.open && next && next.level > row.level ? next : undefined;
    case 'ArrowLeft':
      return row.open ? row : before.findLast(other => isRow(other) && other.level < row.level);
    default:
      return undefined;
  }
}
