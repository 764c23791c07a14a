/** One area of the catalogue: each text in both languages, which name the same placeholders. */
export function areaTexts<const Texts extends AnyTexts>(texts: Texts & SamePlaceholders<Texts>) {
  return texts as Texts;
}

/** The names in braces of a text. */
export type PlaceholderOf<Text> = Text extends `${string}{${infer Name}}${infer Rest}`
  ? Name | PlaceholderOf<Rest>
  : never;

type AnyTexts = Readonly<Record<string, { readonly ru: string; readonly en: string }>>;

type SamePlaceholders<Texts extends AnyTexts> = {
  readonly [Key in keyof Texts]: {
    readonly ru: string;
    readonly en: EnglishOf<Texts[Key]['ru'], Texts[Key]['en']>;
  };
};

type EnglishOf<Russian, English> = '' extends Russian | English
  ? string // Not worded yet.
  : [PlaceholderOf<Russian>, PlaceholderOf<English>] extends [
        PlaceholderOf<English>,
        PlaceholderOf<Russian>,
      ]
    ? string
    : `other placeholders than in Russian: ${PlaceholderOf<Russian | English>}`;
