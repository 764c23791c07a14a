import {
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react';
import {
  type RowElement,
  type RowKey,
  type RowSetting,
  WindowedRow,
  WindowedStretch,
} from './windowed-list-row.tsx';
import { type ScrollRoot, WindowedViewport } from './windowed-list-viewport.ts';
import './windowed-list.css';

interface WindowedListProps<Item> {
  readonly items: readonly Item[];
  /** Stable: a row's measured height is kept under it. */
  readonly itemKey: (item: Item, index: number) => RowKey;
  /** Rows are drawn again when this function changes. */
  readonly renderItem: (item: Item, index: number) => ReactNode;
  /** Height in pixels of a row that was never measured. */
  readonly estimate?: number | ((item: Item, index: number) => number);
  /** With more items than this, only rows near the screen are drawn. */
  readonly threshold?: number;
  readonly as?: RowElement;
  /** Such items are always drawn. */
  readonly pinned?: (item: Item) => boolean;
  /** The first and the last item are always drawn: selecting everything reaches from one to the other. */
  readonly keepEnds?: boolean;
  /** For a list that opens at its end: so many of the last items are drawn at once, in place of the first. */
  readonly eagerTail?: number;
  /** Rows are drawn within so many pixels of the screen. */
  readonly band?: number;
  /** The id of a row's element, drawn or not. Rows that were never near the screen have no element yet. */
  readonly rowId?: (item: Item) => string;
  /** What is copied for an item while it isn't drawn: see `selectedText`. */
  readonly itemText?: (item: Item) => string;
  /** What scrolls; a reference to nothing means the page. Found by itself when absent. */
  readonly root?: RefObject<Element | null>;
  readonly placeholder?: (height: number, item: Item) => ReactNode;
  /** Placeholders show text that can be read and selected. */
  readonly selectablePlaceholder?: boolean;
  /** The number of the first "li". */
  readonly firstNumber?: number | undefined;
}

/** So many rows share a placeholder until they are near the screen for the first time. */
const STRETCH = 64;
const EAGER_HEAD = 4;

/** A list of any length whose rows are real only near the screen. */
export function WindowedList<Item>({
  items,
  itemKey,
  renderItem,
  estimate = 160,
  threshold = 40,
  as = 'div',
  pinned,
  keepEnds = false,
  eagerTail,
  band,
  rowId,
  itemText,
  root,
  placeholder,
  selectablePlaceholder = false,
  firstNumber = 1,
}: WindowedListProps<Item>) {
  const [viewport] = useState(() => new WindowedViewport(band));
  const [heights] = useState(() => new Map<RowKey, number>());
  const [reached] = useState(() => new Set<RowKey>());
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const scroll = useScrollRoot(root);
  const windowed = items.length > threshold;
  const keys = useMemo(() => items.map(itemKey), [items, itemKey]);

  // Stays the same function while items are added: otherwise all placeholders would be observed anew.
  const latestKeys = useRef(keys);
  const reach = useCallback(
    (from: number, to: number) => {
      for (const key of latestKeys.current.slice(from, to)) reached.add(key);
      redraw();
    },
    [reached],
  );

  const setting = useMemo<RowSetting<Item>>(
    () => ({
      viewport,
      heights,
      as,
      root: scroll.root,
      ready: scroll.ready,
      estimate,
      renderItem,
      rowId,
      itemText,
      placeholder,
      selectablePlaceholder,
      firstNumber,
    }),
    [
      viewport,
      heights,
      as,
      scroll,
      estimate,
      renderItem,
      rowId,
      itemText,
      placeholder,
      selectablePlaceholder,
      firstNumber,
    ],
  );

  useEffect(() => {
    if (Math.max(heights.size, reached.size) <= keys.length) return;
    const kept = new Set(keys);
    for (const key of heights.keys()) if (!kept.has(key)) heights.delete(key);
    for (const key of reached) if (!kept.has(key)) reached.delete(key);
  }, [heights, reached, keys]);

  const isPinned = (item: Item, index: number) =>
    pinned?.(item) === true || (keepEnds && (index === 0 || index === items.length - 1));
  const isEager = (index: number) =>
    eagerTail === undefined ? index < EAGER_HEAD : index >= items.length - eagerTail;
  const stretches = stretchesOf(items.length, index => {
    if (!windowed || selectablePlaceholder || isEager(index)) return true;
    if (reached.has(keyAt(keys, index))) return true;
    const item = items[index];
    return item !== undefined && isPinned(item, index);
  });

  useLayoutEffect(() => {
    latestKeys.current = keys;
    for (const { from, to } of stretches) if (to - from === 1) reached.add(keyAt(keys, from));
    viewport.showNewRows();
  });

  return stretches.map(({ from, to }) => {
    const key = keyAt(keys, from);
    const item = items[from];
    if (item === undefined) return null;
    if (to - from === 1) {
      return (
        <WindowedRow
          key={key}
          rowKey={key}
          setting={setting}
          item={item}
          index={from}
          eager={isEager(from)}
          windowed={windowed && !isPinned(item, from)}
        />
      );
    }
    return (
      <WindowedStretch
        key={`${key} and more`}
        setting={setting}
        items={items}
        keys={keys}
        from={from}
        to={to}
        onReach={reach}
      />
    );
  });
}

interface Stretch {
  readonly from: number;
  readonly to: number;
}

/** The first rows, those that stand apart and the rest of an incomplete stretch are stretches of one. */
function stretchesOf(count: number, standsApart: (index: number) => boolean): readonly Stretch[] {
  const stretches: Stretch[] = [];
  for (let from = 0; from < count; ) {
    let to = from;
    while (to >= STRETCH && to < count && to - from < STRETCH && !standsApart(to)) to += 1;
    const length = to - from === STRETCH ? STRETCH : 1;
    const end = Math.max(to, from + 1);
    for (; from < end; from += length) stretches.push({ from, to: from + length });
  }
  return stretches;
}

function keyAt(keys: readonly RowKey[], index: number): RowKey {
  return keys[index] ?? index;
}

/** References to elements around the list are set only after its own first effects. */
function useScrollRoot(root: RefObject<Element | null> | undefined) {
  const [scroll, setScroll] = useState<{ readonly root?: ScrollRoot; readonly ready: boolean }>({
    ready: root === undefined,
  });
  useEffect(() => {
    if (root) setScroll({ root: root.current, ready: true });
  }, [root]);
  return scroll;
}
