import { useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { useT } from '../../app/use-t.ts';

interface Errors {
  readonly scope: string;
  readonly texts?: Readonly<Record<string, string | undefined>>;
}

export interface KeyedActions {
  isPending(key: string): boolean;
  readonly anyPending: boolean;
  errorOf(key: string): string | undefined;
  setError(key: string, text: string | undefined): void;
  /** Answers whether it was done; a failure becomes the error of the key. */
  run(key: string, action: () => Promise<void>): Promise<boolean>;
}

/** What is under way and what went wrong, for each thing of a list on its own. Another scope knows no errors. */
export function useKeyedActions(scope: string): KeyedActions {
  const t = useT();
  const [pending, setPending] = useState<readonly string[]>([]);
  const [errors, setErrors] = useState<Errors>({ scope });
  const setError = (key: string, text: string | undefined) =>
    setErrors(known => ({ scope, texts: { ...textsOf(known, scope), [key]: text } }));
  return {
    isPending: key => pending.includes(key),
    anyPending: pending.length > 0,
    errorOf: key => textsOf(errors, scope)?.[key],
    setError,
    async run(key, action) {
      setPending(keys => [...keys, key]);
      setError(key, undefined);
      try {
        await action();
        return true;
      } catch (error) {
        setError(key, errorMessageText(t, error));
        return false;
      } finally {
        setPending(keys => keys.toSpliced(keys.indexOf(key), 1));
      }
    },
  };
}

function textsOf(errors: Errors, scope: string): Errors['texts'] {
  return errors.scope === scope ? errors.texts : undefined;
}
