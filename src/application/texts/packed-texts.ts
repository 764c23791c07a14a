import type { UiLanguage } from './catalogue.ts';

const SEPARATOR = '\0';

/** All texts in three long strings: a window that starts reads them far sooner than one by one. */
export interface PackedTexts extends Readonly<Record<UiLanguage, string>> {
  readonly keys: string;
}

export function packTexts(
  texts: readonly (readonly [string, Readonly<Record<UiLanguage, string>>])[],
): PackedTexts {
  const joined = (parts: readonly string[]) => parts.join(SEPARATOR);
  return {
    keys: joined(texts.map(([key]) => key)),
    ru: joined(texts.map(([, { ru }]) => ru)),
    en: joined(texts.map(([, { en }]) => en)),
  };
}

/** A language is unpacked when the first text of it is asked for. */
export function packedTextOf(packed: PackedTexts) {
  const places = new Map(packed.keys.split(SEPARATOR).map((key, place) => [key, place]));
  const unpacked: Partial<Record<UiLanguage, readonly string[]>> = {};
  return (language: UiLanguage, key: string): string | undefined => {
    const place = places.get(key);
    if (place === undefined) return undefined;
    unpacked[language] ??= packed[language].split(SEPARATOR);
    return unpacked[language][place];
  };
}
