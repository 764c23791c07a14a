/**
 * A tree of any length as people know it from file managers: one row has the tab stop, the arrow keys
 * move among all rows, and only rows near the screen are real. The owner keeps which folders are open
 * and gives the rows that are to be seen, in their order.
 */
import {
  type HTMLAttributes,
  type KeyboardEvent,
  memo,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { classNames } from '../class-names.ts';
import { useRowWindow } from './row-window.ts';
import { rowAfterKey, type TreeRow } from './tree-rows.ts';
import './tree-list.css';

export interface TreeFocus {
  /** The row may come later. It gets the focus unless the user has taken that elsewhere by then. */
  focusRow(key: string): void;
}

interface TreeListProps<Row extends TreeRow> {
  readonly label: string;
  readonly rows: readonly Row[];
  /** The key of the row that is shown beside the tree. */
  readonly selected?: string | undefined;
  /** Must stay the same function: rows are drawn again when it changes. */
  readonly renderRow: (row: Row) => ReactNode;
  /** By a click, Enter, Space or an arrow that opens or closes a folder. */
  readonly onPress: (row: Row) => void;
  /** What else a row's element does. Must stay the same function. */
  readonly rowProps?: (row: Row) => HTMLAttributes<HTMLDivElement>;
  readonly ref?: Ref<TreeFocus>;
}

export function TreeList<Row extends TreeRow>({
  label,
  rows,
  selected,
  renderRow,
  onPress,
  rowProps,
  ref,
}: TreeListProps<Row>) {
  const list = useRef<HTMLDivElement>(null);
  const [focused, setFocused] = useState<string>();
  const awaited = useRef<string>(undefined);
  const { from, to } = useRowWindow(list, rows.length);
  const places = useMemo(() => new Map(rows.map(({ key }, index) => [key, index])), [rows]);
  const current = [focused, selected, rows.find(row => !row.isNote)?.key].find(
    key => key !== undefined && places.has(key),
  );
  const currentPlace = places.get(current ?? '') ?? -1;
  const shown = rows.slice(Math.max(0, from), to).map((row, index) => ({
    row,
    index: Math.max(0, from) + index,
  }));
  const currentRow = rows[currentPlace];
  // The focus stays where it is while the user scrolls on.
  if (currentRow && (currentPlace < from || currentPlace >= to)) {
    shown.push({ row: currentRow, index: currentPlace });
  }

  useImperativeHandle(ref, () => ({
    focusRow(key) {
      awaited.current = key;
      setFocused(key);
    },
  }));

  useLayoutEffect(() => {
    if (awaited.current === undefined || awaited.current !== current) return;
    awaited.current = undefined;
    const { activeElement, body } = document;
    const isFree = activeElement === null || activeElement === body;
    if (isFree || list.current?.contains(activeElement)) focusElement(list.current, current);
  });

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
    // Keys in a field or on a button of a row are theirs.
    const key = event.target instanceof HTMLElement && event.target.dataset.treeKey;
    const index = rows.findIndex(row => row.key === key);
    const row = rows[index];
    if (!row || event.shiftKey) return;
    const next = rowAfterKey(event.key, rows, index);
    if (!next) return;
    event.preventDefault();
    if (next === row) {
      if (event.key !== 'Home' && event.key !== 'End') onPress(row);
      return;
    }
    awaited.current = next.key;
    setFocused(next.key);
  };

  return (
    <div
      ref={list}
      role="tree"
      aria-label={label}
      className="tree-list"
      style={{ '--tree-rows': rows.length }}
      onKeyDown={onKeyDown}
      onFocus={({ target }) => {
        const key = target.closest<HTMLElement>('[data-tree-key]')?.dataset.treeKey;
        if (key !== undefined) setFocused(key);
      }}
    >
      {shown.map(({ row, index }) => (
        <TreeRowElement
          key={row.key}
          row={row}
          index={index}
          isCurrent={row.key === current}
          isSelected={row.key === selected}
          renderRow={renderRow as (row: TreeRow) => ReactNode}
          rowProps={rowProps as TreeRowElementProps['rowProps']}
          onPress={onPress as (row: TreeRow) => void}
        />
      ))}
    </div>
  );
}

interface TreeRowElementProps {
  readonly row: TreeRow;
  readonly index: number;
  readonly isCurrent: boolean;
  readonly isSelected: boolean;
  readonly renderRow: (row: TreeRow) => ReactNode;
  readonly rowProps: ((row: TreeRow) => HTMLAttributes<HTMLDivElement>) | undefined;
  readonly onPress: (row: TreeRow) => void;
}

const TreeRowElement = memo(function TreeRowElement({
  row,
  index,
  isCurrent,
  isSelected,
  renderRow,
  rowProps,
  onPress,
}: TreeRowElementProps) {
  const style = { '--tree-index': index, '--tree-level': row.level };
  if (row.isNote) {
    return (
      <div role="none" className="tree-row is-note" data-tree-index={index} style={style}>
        {renderRow(row)}
      </div>
    );
  }
  const { className, ...rest } = rowProps?.(row) ?? {};
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tree hears the keys of all its rows
    <div
      role="treeitem"
      aria-level={row.level}
      aria-expanded={row.open}
      aria-selected={isSelected}
      tabIndex={isCurrent ? 0 : -1}
      data-tree-key={row.key}
      data-tree-index={index}
      className={classNames('tree-row', isSelected && 'is-selected', className)}
      style={style}
      onClick={() => onPress(row)}
      {...rest}
    >
      {renderRow(row)}
    </div>
  );
});

function focusElement(list: HTMLElement | null, key: string): void {
  const row = list?.querySelector<HTMLElement>(`[data-tree-key="${CSS.escape(key)}"]`);
  row?.focus({ preventScroll: true });
  row?.scrollIntoView({ block: 'nearest' });
}
