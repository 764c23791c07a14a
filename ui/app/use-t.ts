/**
 * The words of the screens, in the language that the user has chosen here: another computer may speak
 * another one.
 */
import { useCallback, useMemo } from 'react';
import {
  type PluralForm,
  pluralForm,
  uiLanguage,
} from '../../src/application/texts/language-forms.ts';
import { makeTranslator, type Translator } from '../../src/application/texts/translator.ts';
import { useCapabilities, useHomeStore } from './app-context.tsx';

/** The same function until the language changes: it may stand among the dependencies of a memo. */
export function useT(): Translator {
  const language = useHomeStore(state => uiLanguage(state.settings.language));
  const { clientPlatform, localPlace } = useCapabilities();
  return useMemo(
    () => makeTranslator(language, clientPlatform, localPlace),
    [language, clientPlatform, localPlace],
  );
}

export function usePluralForm(): (count: number) => PluralForm {
  const language = useHomeStore(state => uiLanguage(state.settings.language));
  return useCallback((count: number) => pluralForm(language, count), [language]);
}
