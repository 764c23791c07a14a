import { useEffect, useRef } from 'react';
import { setVisibleInterval } from './visible-interval.ts';

interface IntervalOptions {
  readonly enabled?: boolean;
  readonly pauseHidden?: boolean;
}

/** A new callback takes over without starting the period anew. */
export function useInterval(
  callback: () => void,
  periodMs: number,
  { enabled = true, pauseHidden = true }: IntervalOptions = {},
): void {
  const latest = useRef(callback);
  useEffect(() => {
    latest.current = callback;
  });
  useEffect(() => {
    if (!enabled) return;
    return setVisibleInterval(() => latest.current(), periodMs, { pauseHidden });
  }, [enabled, periodMs, pauseHidden]);
}
