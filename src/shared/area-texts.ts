/** Our two languages: the form in which texts are written in both, and which one a system gets. */

/** One area of the catalogue: each text in both languages, which name the same placeholders. */
export function areaTexts<const Texts extends AnyTexts>(
  texts: Texts & SamePlaceholders<Texts>,
): Texts {
  return texts;
}

type AnyTexts = Readonly<Record<string, { readonly ru: string; readonly en: string }>>;

/** Where the languages differ, an entry lacks a property whose name tells the fault. */
type SamePlaceholders<Texts extends AnyTexts> = {
  readonly [Key in keyof Texts]: [OneSided<Texts[Key]['ru'], Texts[Key]['en']>] extends [never]
    ? unknown
    : { readonly 'placeholders in one language only': never };
};

type OneSided<Russian, English> =
  | Exclude<Placeholder<Russian>, Placeholder<English>>
  | Exclude<Placeholder<English>, Placeholder<Russian>>;

/** The names in braces of a text. */
type Placeholder<Text> = Text extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Placeholder<Rest>
  : never;

/** Which of our two languages suits a system whose own is this BCP 47 tag. */
export function languageOfLocale(locale: string): 'ru' | 'en' {
  return /^ru(-|$)/i.test(locale) ? 'ru' : 'en';
}
