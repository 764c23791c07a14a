/** How one streamed record enters a list. It happens many times a second, to lists of thousands. */

/** In the place of its earlier version, else in that of its stand-in, else at the end. */
export function withStreamed<Item extends { readonly id: string }>(
  items: readonly Item[],
  item: Item,
  standInId?: string,
): readonly Item[] {
  // What is streamed is nearly always among the last.
  const own = items.findLastIndex(({ id }) => id === item.id);
  const standIn = standInId === undefined ? -1 : items.findLastIndex(({ id }) => id === standInId);
  if (own < 0) return standIn < 0 ? [...items, item] : items.with(standIn, item);
  const updated = items.with(own, item);
  return standIn < 0 ? updated : updated.toSpliced(standIn, 1);
}
