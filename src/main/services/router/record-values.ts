/** How values of the router's records are read, which come as numbers in one answer and as texts in another. */

const DECIMAL = /^-?\d+(\.\d+)?$/;

export function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : fallback;
}

/** An amount, or null when the value is none. */
export function decimalOf(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  return typeof value === 'string' && DECIMAL.test(value.trim()) ? Number(value) : null;
}

export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
