import { isRecord } from '../../../shared/unknown-values.ts';
import { decimalOf, textOr } from './record-values.ts';

/** What the router tells about the key that asks. */
export interface RouterKeyInfo {
  readonly id: string;
  readonly name: string;
  readonly label: string;
  readonly disabled: boolean;
  readonly isManagementKey: boolean;
  /** What was spent with it. */
  readonly usage: {
    readonly total: number;
    readonly daily: number;
    readonly weekly: number;
    readonly monthly: number;
  };
}

export function projectKeyInfo(data: unknown): RouterKeyInfo {
  const record = isRecord(data) ? data : {};
  return {
    id: textOr(record.id, ''),
    name: textOr(record.name, ''),
    label: textOr(record.label, ''),
    disabled: Boolean(record.disabled),
    isManagementKey: Boolean(record.is_management_key),
    usage: {
      total: decimalOf(record.usage) ?? 0,
      daily: decimalOf(record.usage_daily) ?? 0,
      weekly: decimalOf(record.usage_weekly) ?? 0,
      monthly: decimalOf(record.usage_monthly) ?? 0,
    },
  };
}
