/** Amounts of money travel as whole millionths. */
const MICROS_PER_UNIT = 1_000_000;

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

/** The router names the price of one token; people compare those of a million. */
export function perMillionTokens(price: string | number): number {
  return Number(price) * 1_000_000;
}

export type BalanceWarning = 'negative' | 'below-reserve';

/** Roubles below which a balance counts as low. */
export const BALANCE_RESERVE = 25;

/** A debt that is shown as 0.00 is none. */
export function balanceWarning(
  { available }: { readonly available: number },
  reserve = BALANCE_RESERVE,
): BalanceWarning | null {
  if (roundToCents(available) < 0) return 'negative';
  return available < reserve ? 'below-reserve' : null;
}

export function isBalanceEmpty(available: number): boolean {
  return roundToCents(available) <= 0;
}

/** Amounts of money are shown to the millionth: sums of binary fractions are never quite exact. */
export function toMillionth(amount: number): number {
  return Math.round(amount * 1e6) / 1e6;
}
