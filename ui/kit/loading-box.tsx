/** Shows that something is loading, once the wait is long enough to be noticed. */
import { useEffect, useState } from 'react';
import { Spinner } from './spinner.tsx';
import './loading-box.css';

interface LoadingBoxProps {
  readonly className?: string;
  readonly size?: number;
  readonly label?: string | undefined;
}

export function LoadingBox({ className = 'popover-empty', size = 14, label }: LoadingBoxProps) {
  const isSlow = useDelayedFlag(true);
  return <div className={className}>{isSlow && <Spinner size={size} label={label} />}</div>;
}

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
