/** The checks of the period whose usage is summed up. */
import { integer, oneOf } from './ipc-validate.ts';

/** No time zone is further from UTC. */
const UTC_OFFSET_MAX = 14 * 60;

export function usageRange(value: unknown): '7d' | '30d' | 'all' {
  return oneOf(value, ['7d', '30d', 'all'], 'usage range');
}

/** In minutes. */
export function utcOffset(value: unknown): number {
  return integer(value, -UTC_OFFSET_MAX, UTC_OFFSET_MAX, 'utc offset');
}
