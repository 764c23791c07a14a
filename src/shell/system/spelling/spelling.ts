/** Tells misspelled words by the dictionaries that are on this computer; none is fetched. */
import { appendFile, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Dictionary } from './dictionary.ts';

const FOLDERS = ['/usr/share/hunspell', '/usr/share/myspell/dicts', '/Library/Spelling'];
/** Words in other letters are nobody's here. */
const LANGUAGES = [
  { letters: /^[а-яё'-]+$/i, names: ['ru_RU'], package: 'hunspell-ru' },
  { letters: /^[a-z'-]+$/i, names: ['en_US', 'en_GB'], package: 'hunspell-en-us' },
];

type Language = (typeof LANGUAGES)[number];

export interface Misspelling {
  readonly guesses: readonly string[];
}

export class Spelling {
  /** The user can do without. */
  on = true;
  readonly #ownWords: string;
  readonly #dictionaries = new Map<string, Promise<Dictionary | undefined>>();
  #learned: Promise<Set<string>> | undefined;

  /** The file keeps the words that the user has taught. */
  constructor(ownWords: string) {
    this.#ownWords = ownWords;
  }

  /** Nothing for a word that is right, or that no dictionary here could know. */
  async check(word: string): Promise<Misspelling | undefined> {
    if (!this.on) return undefined;
    const language = languageOf(word);
    if (!language || (await this.#taught()).has(word)) return undefined;
    const dictionaries = await this.#dictionariesOf(language);
    if (dictionaries.length === 0 || dictionaries.some(known => known.knows(word)))
      return undefined;
    return { guesses: [...new Set(dictionaries.flatMap(known => known.guess(word)))] };
  }

  /** The package that brings a dictionary for the word, when there is none. */
  async lackingFor(word: string): Promise<string | undefined> {
    const language = languageOf(word);
    if (!this.on || !language || process.platform !== 'linux') return undefined;
    return (await this.#dictionariesOf(language)).length === 0 ? language.package : undefined;
  }

  async learn(word: string): Promise<void> {
    (await this.#taught()).add(word);
    await appendFile(this.#ownWords, `${word}\n`, { mode: 0o600 });
  }

  async #taught(): Promise<Set<string>> {
    this.#learned ??= readFile(this.#ownWords, 'utf8').then(
      text => new Set(text.split('\n')),
      () => new Set(),
    );
    return this.#learned;
  }

  async #dictionariesOf({ names }: Language): Promise<readonly Dictionary[]> {
    const found = await Promise.all(names.map(name => this.#dictionary(name)));
    return found.filter(dictionary => dictionary !== undefined);
  }

  async #dictionary(name: string): Promise<Dictionary | undefined> {
    const reading = this.#dictionaries.get(name) ?? readDictionary(name);
    this.#dictionaries.set(name, reading);
    const dictionary = await reading;
    // The user may install it meanwhile.
    if (!dictionary) this.#dictionaries.delete(name);
    return dictionary;
  }
}

function languageOf(word: string): Language | undefined {
  return LANGUAGES.find(({ letters }) => letters.test(word));
}

async function readDictionary(name: string): Promise<Dictionary | undefined> {
  for (const folder of FOLDERS) {
    try {
      const [affixes, words] = await Promise.all(
        ['aff', 'dic'].map(ending => readFile(join(folder, `${name}.${ending}`))),
      );
      if (!affixes || !words) continue;
      const encoding = /^\s*SET\s+(\S+)/m.exec(affixes.toString('latin1'))?.[1] ?? 'latin1';
      const decoder = new TextDecoder(encoding.replace(/^ISO8859/i, 'ISO-8859'));
      return new Dictionary(decoder.decode(affixes), decoder.decode(words));
    } catch {
      // It may lie in another folder, or nowhere.
    }
  }
  return undefined;
}
