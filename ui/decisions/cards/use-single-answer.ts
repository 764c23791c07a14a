import { useRef, useState } from 'react';
import { useApp } from '../../app/app-context.tsx';
import { takesFocus } from '../../kit/overlays/focusables.ts';

export interface SingleAnswer {
  /** An answer is on its way, or has been taken. */
  readonly given: boolean;
  /** `send` tells whether the answer was taken. */
  give(send: () => Promise<boolean>): void;
}

/**
 * Lets one answer leave a card, and another only when that has failed. The card stays open for a
 * moment after its answer was taken, until its part comes back decided.
 */
export function useSingleAnswer(): SingleAnswer {
  const { toasts } = useApp();
  const [given, setGiven] = useState(false);
  /** Two presses may come before the card is drawn again. */
  const spent = useRef(false);
  const setSpent = (value: boolean) => {
    spent.current = value;
    setGiven(value);
  };
  return {
    given,
    give(send) {
      if (spent.current) return;
      // Its controls are switched off now, and would drop the focus: the answer may yet fail.
      takesFocus(document.activeElement?.closest<HTMLElement>('.request-card'));
      setSpent(true);
      void toasts.guarded(send(), false).then(setSpent);
    },
  };
}
