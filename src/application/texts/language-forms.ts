/** How the language of the screens counts, and writes numbers and dates. */
import type { UiLanguage } from './catalogue.ts';

/** The settings may hold anything; every other language reads Russian. */
export function uiLanguage(value: unknown): UiLanguage {
  return value === 'en' ? 'en' : 'ru';
}

/** The last part of a key whose text follows a count. */
export type PluralForm = 'one' | 'few' | 'many';

/** Made when first asked for: a window rarely needs more than one. */
const pluralRules: Partial<Record<UiLanguage, Intl.PluralRules>> = {};

export function pluralForm(language: UiLanguage, count: number): PluralForm {
  pluralRules[language] ??= new Intl.PluralRules(language);
  const category = pluralRules[language].select(count);
  return category === 'one' || category === 'few' ? category : 'many';
}

export function uiLocale(language: UiLanguage = 'ru'): 'ru-RU' | 'en-US' {
  return language === 'en' ? 'en-US' : 'ru-RU';
}
