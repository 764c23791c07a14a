/** Whether two values of plain data, as JSON could hold them, say the same. */
export function isEqualData(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every(
      key =>
        Object.hasOwn(other, key) && isEqualData(Reflect.get(one, key), Reflect.get(other, key)),
    )
  );
}
