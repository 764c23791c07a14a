import type { DeviceUsage, UsageRange, UsageSummary } from '../../account/usage-summary.ts';

export interface UsageContract {
  /** `utcOffset` is that of the window, in minutes east. */
  summary(range: UsageRange, utcOffset: number): UsageSummary;
  /** Null while it can't be known. */
  device(): DeviceUsage | null;
}
