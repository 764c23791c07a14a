/** Looks up what a screen says, in the user's language and for where the screen is shown. */
import { languageOfLocale } from '../../shared/area-texts.ts';
import { type ClientPlatform, clientPlatformOf } from '../ports/capabilities.ts';
import { type TextKey, textOf, type UiLanguage } from './catalogue.ts';
import { uiLanguage } from './language-forms.ts';
import { macShortcutText } from './shortcut-labels.ts';

export type { TextKey, UiLanguage };

/** What stands in for the names in braces. */
export type TextParams = Readonly<Record<string, string | number | boolean | null>>;

export interface Translator {
  (key: TextKey, params?: TextParams): string;
  readonly language: UiLanguage;
}

export const CLIENT_PLATFORM = clientPlatformOf(globalThis.navigator?.platform ?? '');

const PLACEHOLDER = /\{([^{}]+)\}/g;

/** Keys that end in a code of the system are tried before they are used. */
export function hasTextKey(key: string): key is TextKey {
  return textOf('ru', key) !== undefined;
}

/** Without a local place a text gives way to its variant ":web". */
export function translate(
  language: string,
  key: TextKey,
  params?: TextParams,
  platform: ClientPlatform = CLIENT_PLATFORM,
  localPlace = true,
): string {
  const web = `${key}:web`;
  const shown = !localPlace && hasTextKey(web) ? web : key;
  const text = filled(textIn(uiLanguage(language), shown), params);
  return shown.startsWith('shortcuts.') ? macShortcutText(text, platform) : text;
}

export function makeTranslator(
  language: UiLanguage,
  platform: ClientPlatform = CLIENT_PLATFORM,
  localPlace = true,
): Translator {
  const t = (key: TextKey, params?: TextParams) =>
    translate(language, key, params, platform, localPlace);
  return Object.assign(t, { language });
}

/** For what is shown before the settings are known. */
export function bootTranslator(preferredLanguage = navigator.language): Translator {
  return makeTranslator(languageOfLocale(preferredLanguage));
}

function textIn(language: UiLanguage, key: string): string {
  return textOf(language, key) ?? textOf('ru', key) ?? textIn(language, 'common.unavailableText');
}

/** Values are not read again: what looks like a placeholder in them stays. */
function filled(text: string, params: TextParams | undefined): string {
  if (!params) return text;
  return text.replace(PLACEHOLDER, (placeholder, name: string) =>
    Object.hasOwn(params, name) ? String(params[name]) : placeholder,
  );
}
