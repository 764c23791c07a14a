/** Reads stored collections of which single records may be damaged: those must not cost the others. */
import type { z } from 'zod';
import { isRecord } from '../../../shared/unknown-values.ts';

const KEY_MAX = 256;

export interface Salvaged<Records> {
  readonly records: Records;
  /** Whether the stored value was read without a loss. */
  readonly isWhole: boolean;
}

/** A stored object that has one record for each key. */
export function salvageRecords<T>(
  value: unknown,
  schema: z.ZodType<T>,
  max: number,
): Salvaged<Map<string, T>> {
  const isObject = isRecord(value) && !Array.isArray(value);
  const stored = isObject ? Object.entries(value) : [];
  const records = new Map<string, T>();
  for (const [key, entry] of stored.slice(0, max)) {
    const { success, data } = schema.safeParse(entry);
    if (success && key.length <= KEY_MAX) records.set(key, data);
  }
  return { records, isWhole: isObject && records.size === stored.length };
}

/** A stored list of records. */
export function salvageRows<T>(value: unknown, schema: z.ZodType<T>, max: number): Salvaged<T[]> {
  const stored: readonly unknown[] = Array.isArray(value) ? value : [];
  const records = stored.slice(0, max).flatMap(row => {
    const { success, data } = schema.safeParse(row);
    return success ? [data] : [];
  });
  return { records, isWhole: Array.isArray(value) && records.length === stored.length };
}
