/** Amounts of money travel as whole millionths. */
export const MICROS_PER_UNIT = 1_000_000;

export function microsToAmount(micros: number): number {
  return micros / MICROS_PER_UNIT;
}

export function amountToMicros(amount: number): number {
  return Math.round(amount * MICROS_PER_UNIT);
}

/** Whole cents, halves away from zero, also where binary fractions lie just below a half. */
export function roundToCents(amount: number): number {
  const cents = Math.abs(amount) * 100;
  return Math.sign(amount) * Math.round(cents + Number.EPSILON * cents) || 0;
}
