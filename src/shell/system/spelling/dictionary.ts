/**
 * A dictionary as Hunspell keeps it: stems, and the rules that make other forms of them. Words are
 * taken apart when they are asked for: to write out all forms of a Russian one takes seconds.
 */

interface AffixRule {
  readonly flag: string;
  /** What the stem has in place of what the form adds. */
  readonly strip: string;
  readonly stem: RegExp;
}

type Rules = ReadonlyMap<string, readonly AffixRule[]>;

const GUESSES_MAX = 10;

export class Dictionary {
  /** The flags of each stem name the rules that may be applied to it. */
  readonly #stems = new Map<string, string>();
  readonly #prefixes: Rules;
  readonly #suffixes: Rules;
  readonly #letters: string;
  readonly #confused: readonly (readonly [string, string])[];

  constructor(affixes: string, words: string) {
    const lines = affixes.split(/\r?\n/).map(line => line.trim().split(/\s+/));
    this.#prefixes = rulesOf('PFX', lines);
    this.#suffixes = rulesOf('SFX', lines);
    this.#letters = lines.find(([name]) => name === 'TRY')?.[1] ?? '';
    this.#confused = lines.flatMap(([name, from = '', to]) =>
      name === 'REP' && to !== undefined ? [[from, to.replaceAll('_', ' ')] as const] : [],
    );
    for (const line of words.split(/\r?\n/).slice(1)) {
      const [word = '', flags = ''] = (line.split(/\s/, 1)[0] ?? '').split('/');
      if (word) this.#stems.set(word, (this.#stems.get(word) ?? '') + flags);
    }
  }

  /** Capital letters may be there for the sentence's sake. */
  knows(word: string): boolean {
    const lower = word.toLowerCase();
    const capitalised = lower.charAt(0).toUpperCase() + lower.slice(1);
    if (this.#hasForm(word)) return true;
    const mayBeLower = word === capitalised || word === word.toUpperCase();
    return mayBeLower && (this.#hasForm(lower) || this.#hasForm(capitalised));
  }

  /** Known words that are one slip away, the likeliest first. */
  guess(word: string): readonly string[] {
    const guesses = new Set<string>();
    for (const candidate of this.#slips(word)) {
      if (candidate !== word && candidate.split(' ').every(part => this.knows(part))) {
        guesses.add(candidate);
      }
      if (guesses.size === GUESSES_MAX) break;
    }
    return [...guesses];
  }

  *#slips(word: string): Generator<string> {
    for (const [from, to] of this.#confused) {
      const at = word.indexOf(from);
      if (at >= 0) yield word.slice(0, at) + to + word.slice(at + from.length);
    }
    const parts = [...word].map((_, at) => [word.slice(0, at), word.slice(at)] as const);
    for (const [head, tail] of parts) {
      if (tail.length > 1) yield `${head}${tail[1]}${tail[0]}${tail.slice(2)}`;
    }
    for (const letter of this.#letters) {
      for (const [head, tail] of [...parts, [word, ''] as const]) {
        yield head + letter + tail.slice(1);
        yield head + letter + tail;
      }
    }
    for (const [head, tail] of parts) yield head + tail.slice(1);
  }

  #hasForm(word: string): boolean {
    if (this.#hasStem(word, '')) return true;
    for (let length = 1; length < word.length; length += 1) {
      for (const rule of this.#prefixes.get(word.slice(0, length)) ?? []) {
        const stem = rule.strip + word.slice(length);
        if (rule.stem.test(stem) && this.#hasStem(stem, rule.flag)) return true;
      }
    }
    return false;
  }

  /** Whether the word is a stem or ends as a form of one, which also has the other flag. */
  #hasStem(word: string, flag: string): boolean {
    if (this.#stems.get(word)?.includes(flag)) return true;
    for (let end = word.length; end > 0; end -= 1) {
      for (const rule of this.#suffixes.get(word.slice(end)) ?? []) {
        const stem = word.slice(0, end) + rule.strip;
        const flags = this.#stems.get(stem);
        if (flags?.includes(rule.flag) && flags.includes(flag) && rule.stem.test(stem)) return true;
      }
    }
    return false;
  }
}

/** By what the form has and its stem has not. */
function rulesOf(kind: 'PFX' | 'SFX', lines: readonly (readonly string[])[]): Rules {
  const rules = new Map<string, AffixRule[]>();
  for (const [name, flag = '', strip = '', added, condition = '.'] of lines) {
    // The first line of a group only counts those that follow.
    if (name !== kind || added === undefined || /^\d+$/.test(added)) continue;
    const text = (added.split('/')[0] ?? '').replace(/^0$/, '');
    const stem = new RegExp(kind === 'SFX' ? `${condition}$` : `^${condition}`, 'u');
    const rule = { flag, strip: strip === '0' ? '' : strip, stem };
    rules.set(text, [...(rules.get(text) ?? []), rule]);
  }
  return rules;
}
