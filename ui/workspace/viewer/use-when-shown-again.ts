import { useEffect, useEffectEvent, useRef } from 'react';

/** Calls back when a view that was hidden is shown; not when it is shown first. */
export function useWhenShownAgain(hidden: boolean, callBack: () => void): void {
  const wasHidden = useRef(hidden);
  const shown = useEffectEvent(callBack);
  useEffect(() => {
    if (wasHidden.current && !hidden) shown();
    wasHidden.current = hidden;
  }, [hidden]);
}
