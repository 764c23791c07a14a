/** Records that changed, by their ids; null for one that was removed. */
export type RecordChanges<Item> = Iterable<readonly [id: string, item: Item | null]>;

/** Changed records keep their place, new ones follow the others. */
export function applyRecordChanges<Item extends { readonly id: string }>(
  list: readonly Item[],
  changes: RecordChanges<Item>,
): readonly Item[] {
  const byId = new Map(list.map(item => [item.id, item]));
  for (const [id, item] of changes) {
    if (item) byId.set(id, item);
    else byId.delete(id);
  }
  return [...byId.values()];
}

/** The record with the entry set, or without it when there is nothing to set. */
export function withEntry<Value>(
  record: Readonly<Record<string, Value>>,
  key: string,
  value: Value | null,
): Readonly<Record<string, Value>> {
  if (value !== null) return { ...record, [key]: value };
  if (!Object.hasOwn(record, key)) return record;
  return Object.fromEntries(Object.entries(record).filter(([name]) => name !== key));
}
