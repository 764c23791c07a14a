/** Whether the value is a whole number from `min` to `max`, which a number keeps exactly. */
export function isIntegerWithin(value: unknown, min: number, max: number): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= min && value <= max;
}
