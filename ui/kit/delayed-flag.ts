import { useEffect, useState } from 'react';

/** True once the flag has held for the whole delay, so that short waits show nothing. */
export function useDelayedFlag(flag: boolean, delay = 200): boolean {
  const [held, setHeld] = useState(false);
  useEffect(() => {
    setHeld(false);
    if (!flag) return;
    const timer = setTimeout(() => setHeld(true), delay);
    return () => clearTimeout(timer);
  }, [flag, delay]);
  return flag && held;
}
