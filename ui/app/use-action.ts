import { useEffect, useRef, useState } from 'react';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { useT } from './use-t.ts';

export interface ActionOptions {
  /** Takes the text of a failure in place of `error`. */
  readonly onError?: (text: string) => void;
  /** Refuses another run while one is under way. */
  readonly exclusive?: boolean;
}

export interface Action {
  readonly busy: boolean;
  readonly error: string | null;
  setError(text: string | null): void;
  /** Answers whether the action was done; never fails. */
  run<Result>(
    action: () => Promise<Result>,
    onSuccess?: (result: Result) => void,
  ): Promise<boolean>;
}

/** Runs what the user asks for. Once the component is gone, nothing that comes later reaches it. */
export function useAction({ onError, exclusive = false }: ActionOptions = {}): Action {
  const t = useT();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const running = useRef(0);
  const mounted = useRef(true);
  /** A run may end long after the drawing that began it. */
  const latest = useRef({ t, onError });

  useEffect(() => {
    latest.current = { t, onError };
  });
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);

  const fail = (failure: unknown) => {
    if (!mounted.current) return;
    const text = errorMessageText(latest.current.t, failure);
    const report = latest.current.onError ?? setError;
    report(text);
  };

  const run: Action['run'] = async (action, onSuccess) => {
    if (!mounted.current || (exclusive && running.current > 0)) return false;
    running.current += 1;
    setBusy(true);
    setError(null);
    try {
      const result = await action();
      if (mounted.current) onSuccess?.(result);
      return true;
    } catch (failure) {
      fail(failure);
      return false;
    } finally {
      running.current -= 1;
      if (mounted.current) setBusy(running.current > 0);
    }
  };

  return { busy, error, setError, run };
}
