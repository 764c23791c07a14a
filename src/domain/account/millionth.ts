/** Amounts of money are shown to the millionth: sums of binary fractions are never quite exact. */
export function toMillionth(amount: number): number {
  return Math.round(amount * 1e6) / 1e6;
}
