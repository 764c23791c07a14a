import { useState } from 'react';
import { useInterval } from './use-interval.ts';

/** The time, read anew at each period while `enabled`. */
export function useNow(periodMs = 1000, enabled = true): number {
  const [now, setNow] = useState(Date.now);
  useInterval(() => setNow(Date.now()), periodMs, { enabled });
  return now;
}
