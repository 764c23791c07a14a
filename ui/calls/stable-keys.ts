export interface KeyedItem<Item> {
  readonly item: Item;
  readonly key: string;
}

/** Items that are alike keep keys of their own, as long as the list keeps its order. */
export function stableKeys<Item>(
  items: readonly Item[],
  keyOf: (item: Item) => string,
): readonly KeyedItem<Item>[] {
  const seen = new Map<string, number>();
  return items.map(item => {
    const base = keyOf(item);
    const before = seen.get(base) ?? 0;
    seen.set(base, before + 1);
    return { item, key: `${base}:${before}` };
  });
}
