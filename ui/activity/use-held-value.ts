import { useEffect, useState } from 'react';

const HOLD_MS = 1500;

/** What has gone is held for a moment: between two updates it may only seem to be gone. */
export function useHeldValue<Value>(value: Value | null): Value | null {
  const [held, setHeld] = useState(value);
  if (value !== null && held !== value) setHeld(value);
  useEffect(() => {
    if (value !== null) return;
    const timer = setTimeout(() => setHeld(null), HOLD_MS);
    return () => clearTimeout(timer);
  }, [value]);
  return value ?? held;
}
