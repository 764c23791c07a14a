import type { FreeQuota, RouterCredits } from '../../../domain/account/router-records.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { decimalOf } from './record-values.ts';
import { RouterError } from './router-error.ts';

/** Refuses what isn't an amount: a balance that is shown has to be the true one. */
export function projectCredits(data: unknown): RouterCredits {
  const record = isRecord(data) ? data : {};
  const balance = decimalOf(record.balance);
  if (balance === null) {
    throw new RouterError('invalid', 'Router answered without a balance in numbers');
  }
  const held = decimalOf(record.held ?? 0);
  if (held === null)
    throw new RouterError('invalid', 'Router answered with an invalid held amount');
  const available = decimalOf(record.available ?? balance - held);
  if (available === null) {
    throw new RouterError('invalid', 'Router answered with an invalid available amount');
  }
  const freeQuota = projectFreeQuota(record.free_quota);
  return { balance, held, available, ...(freeQuota && { freeQuota }) };
}

/** Without a limit there is no quota. */
export function projectFreeQuota(value: unknown): FreeQuota | null {
  const record = isRecord(value) ? value : {};
  const limit = countOf(record.limit);
  if (limit === null) return null;
  const used = countOf(record.used) ?? 0;
  const remaining = countOf(record.remaining) ?? Math.max(0, limit - used);
  return {
    limit,
    used,
    remaining: Math.min(limit, remaining),
    periodStart: dateTextOf(record.period_start),
    resetsAt: dateTextOf(record.resets_at),
  };
}

function countOf(value: unknown): number | null {
  const isText = typeof value === 'string' && value.trim() !== '';
  const count = isText || typeof value === 'number' ? Number(value) : Number.NaN;
  return Number.isFinite(count) ? Math.max(0, Math.trunc(count)) : null;
}

function dateTextOf(value: unknown): string {
  return typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : '';
}
