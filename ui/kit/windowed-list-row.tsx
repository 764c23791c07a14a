import {
  type CSSProperties,
  memo,
  type ReactNode,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { standInForTexts } from './selected-text.ts';
import type { ScrollRoot, WindowedViewport } from './windowed-list-viewport.ts';

export type RowElement = 'div' | 'span' | 'li' | 'tbody';
export type RowKey = string | number;

/** What all rows of a list share. */
export interface RowSetting<Item> {
  readonly viewport: WindowedViewport;
  readonly heights: Map<RowKey, number>;
  readonly as: RowElement;
  /** Absent: found by itself. */
  readonly root: ScrollRoot | undefined;
  /** False until the element that scrolls is known. */
  readonly ready: boolean;
  readonly estimate: number | ((item: Item, index: number) => number);
  readonly renderItem: (item: Item, index: number) => ReactNode;
  readonly rowId: ((item: Item) => string) | undefined;
  readonly itemText: ((item: Item) => string) | undefined;
  readonly placeholder: ((height: number, item: Item) => ReactNode) | undefined;
  readonly selectablePlaceholder: boolean;
  readonly firstNumber: number;
}

interface WindowedRowProps<Item> {
  readonly setting: RowSetting<Item>;
  readonly rowKey: RowKey;
  readonly item: Item;
  readonly index: number;
  readonly windowed: boolean;
  /** Drawn at first, before it is known what is near the screen. */
  readonly eager: boolean;
}

const NO_LAYOUT: CSSProperties = { display: 'contents' };

function Row<Item>({ setting, rowKey, item, index, windowed, eager }: WindowedRowProps<Item>) {
  const { viewport, heights, as: Element, root, ready, selectablePlaceholder } = setting;
  const element = useRef<HTMLElement | null>(null);
  const keepElement = useKeeper(element);
  const [visible, setVisible] = useState(!windowed || eager);
  const shown = !windowed || visible;

  useLayoutEffect(() => {
    if (!windowed) setVisible(true);
    else if (ready && element.current) {
      return viewport.register(element.current, setVisible, {
        root,
        selectable: selectablePlaceholder,
      });
    }
  }, [viewport, root, ready, windowed, selectablePlaceholder]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other content may have another height
  useLayoutEffect(() => {
    const row = element.current;
    if (!row || !windowed || !shown) return;
    const measure = () => {
      const { height } = row.getBoundingClientRect();
      if (height > 0) heights.set(rowKey, height);
      viewport.measured(row);
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(row);
    return () => sizes.disconnect();
  }, [viewport, heights, rowKey, windowed, shown, item]);

  useUndrawnText(element, setting, shown ? null : () => [item]);

  const attributes = {
    ref: keepElement,
    id: windowed ? setting.rowId?.(item) : undefined,
    className: `virtual-row virtual-row-${Element}`,
    'data-virtual-index': windowed ? index : undefined,
    ...(Element === 'li' && { value: setting.firstNumber + index }),
  };
  if (shown) {
    const hasNoBox = !windowed && (Element === 'div' || Element === 'span');
    return (
      <Element {...attributes} style={hasNoBox ? NO_LAYOUT : undefined}>
        {setting.renderItem(item, index)}
      </Element>
    );
  }
  const height = heightOf(setting, rowKey, item, index);
  return (
    <Element
      {...attributes}
      style={placeholderStyle(Element, height)}
      aria-hidden={selectablePlaceholder ? undefined : true}
    >
      {setting.placeholder?.(height, item)}
    </Element>
  );
}

/** Drawn again only when its item or the list's setting changes. */
export const WindowedRow = memo(Row) as typeof Row;

interface WindowedStretchProps<Item> {
  readonly setting: RowSetting<Item>;
  readonly items: readonly Item[];
  readonly keys: readonly RowKey[];
  readonly from: number;
  readonly to: number;
  readonly onReach: (from: number, to: number) => void;
}

function Stretch<Item>({ setting, items, keys, from, to, onReach }: WindowedStretchProps<Item>) {
  const { viewport, as: Element, root, ready, placeholder } = setting;
  const element = useRef<HTMLElement | null>(null);
  const keepElement = useKeeper(element);
  const [first] = items.slice(from, to);
  const height = items
    .slice(from, to)
    .reduce(
      (sum, item, index) => sum + heightOf(setting, keys[from + index], item, from + index),
      0,
    );

  useLayoutEffect(() => {
    if (!ready || !element.current) return;
    return viewport.register(element.current, visible => visible && onReach(from, to), {
      root,
      blank: true,
    });
  }, [viewport, root, ready, from, to, onReach]);
  useUndrawnText(element, setting, () => items.slice(from, to));

  return (
    <Element
      ref={keepElement}
      className={`virtual-row virtual-row-${Element}`}
      data-virtual-index={from}
      style={placeholderStyle(Element, height)}
      aria-hidden
    >
      {first !== undefined && placeholder?.(height, first)}
    </Element>
  );
}

/** One placeholder for many rows that were never near the screen: thousands of their own would take time. */
export const WindowedStretch = memo(Stretch) as typeof Stretch;

/** Lets a placeholder tell what it stands for, when a selection that reaches over it is copied. */
function useUndrawnText<Item>(
  element: RefObject<HTMLElement | null>,
  { itemText }: RowSetting<Item>,
  items: (() => readonly Item[]) | null,
): void {
  useLayoutEffect(() => {
    if (!element.current || !itemText || !items) return;
    return standInForTexts(element.current, () => items().map(item => itemText(item)));
  });
}

/** Sets the reference from an element of any kind. */
function useKeeper(reference: RefObject<HTMLElement | null>) {
  return useCallback(
    (element: HTMLElement | null) => {
      reference.current = element;
    },
    [reference],
  );
}

function heightOf<Item>(
  { heights, estimate }: RowSetting<Item>,
  key: RowKey = '',
  item: Item,
  index: number,
): number {
  return heights.get(key) ?? (typeof estimate === 'number' ? estimate : estimate(item, index));
}

function placeholderStyle(element: RowElement, height: number): CSSProperties {
  return element === 'li' ? { height, listStyle: 'none' } : { height };
}
