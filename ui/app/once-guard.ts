import { useState } from 'react';

export interface OnceGuard {
  (act: () => void): void;
  /** Lets the next call through again. */
  reset(): void;
}

/** Lets one call through, so that Enter and the loss of focus behind it don't both act. */
function onceGuard(): OnceGuard {
  let spent = false;
  const guard = (act: () => void) => {
    if (spent) return;
    spent = true;
    act();
  };
  return Object.assign(guard, {
    reset() {
      spent = false;
    },
  });
}

export function useOnceGuard(): OnceGuard {
  const [guard] = useState(onceGuard);
  return guard;
}
