import { useEffect, useEffectEvent, useRef, useState } from 'react';

const SEND_DELAY_MS = 400;

interface WaitingValue<Value> {
  /** What was picked and isn't sent yet. */
  readonly waiting: Value | null;
  pick(value: Value): void;
  /** Sends it now. */
  flush(): void;
  /** It goes with another change. */
  drop(): void;
}

/**
 * Sends what the user picks in quick steps once, after the last of them, or when its control goes.
 * `send` has to name what the value is for: by then something else may be shown.
 */
export function useWaitingValue<Value>(send: (value: Value) => void): WaitingValue<Value> {
  const [waiting, setWaiting] = useState<Value | null>(null);
  const pending = useRef<{ value: Value; timer: ReturnType<typeof setTimeout> } | null>(null);

  const drop = () => {
    clearTimeout(pending.current?.timer);
    pending.current = null;
    setWaiting(null);
  };
  const flush = () => {
    if (!pending.current) return;
    const { value } = pending.current;
    drop();
    send(value);
  };
  const flushLatest = useEffectEvent(flush);
  useEffect(() => () => flushLatest(), []);

  const pick = (value: Value) => {
    clearTimeout(pending.current?.timer);
    pending.current = { value, timer: setTimeout(flush, SEND_DELAY_MS) };
    setWaiting(value);
  };
  return { waiting, pick, flush, drop };
}
