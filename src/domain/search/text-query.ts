/** What the user searches for, and how texts are compared with it. */
import { escapeRegExp } from '../../shared/plain-text.ts';

export interface TextQuery {
  readonly text: string;
  /** The text is a regular expression. */
  readonly regexp: boolean;
  readonly wholeWord: boolean;
  readonly caseSensitive: boolean;
}

/** A letter of any script: `\b` knows only those of English, and would find no Russian word. */
const WORD = '[\\p{L}\\p{M}\\p{N}_]';

/** Null for an empty text and for what is no regular expression. */
export function textQueryRegExp(query: TextQuery): RegExp | null {
  if (query.text === '') return null;
  const flags = query.caseSensitive ? 'gmu' : 'gimu';
  try {
    const pattern = new RegExp(query.regexp ? query.text : escapeRegExp(query.text), flags);
    if (!query.wholeWord) return pattern;
    return new RegExp(`(?<!${WORD})(?:${pattern.source})(?!${WORD})`, flags);
  } catch {
    return null;
  }
}

/** The form in which searches compare texts: people write "е" for "ё". */
export function foldText(text: string): string {
  return text.toLowerCase().replaceAll('ё', 'е');
}
