/** Lists of records in one settings row, which somebody else may have written or damaged. */
import { z } from 'zod';
import type { Store } from './store.ts';

/** Of a damaged list, or one above the limit, the good rows are used, and the whole is set aside. */
export function readStoredRows<Row>(
  store: Pick<Store, 'getSetting' | 'setSetting'>,
  key: string,
  row: z.ZodType<Row>,
  limit: number,
): Row[] {
  const value = store.getSetting(key, []);
  const whole = z.array(row).max(limit).safeParse(value);
  if (whole.success) return whole.data;
  store.setSetting(`${key}Quarantine`, value);
  const good = Array.isArray(value) ? value.flatMap(entry => row.safeParse(entry).data ?? []) : [];
  store.setSetting(key, good);
  return good;
}
