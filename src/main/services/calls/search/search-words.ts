/** The words of a search, and how a text is shown in which they were found. */
import { CALL_QUERY_CHARS } from '../../../../domain/calls/call-search.ts';
import { foldText } from '../../../../domain/search/text-query.ts';

const MAX_TERMS = 8;
/** A snippet begins at a word if that costs no more than this. */
const WORD_REACH = 20;
const WORD = /[\p{L}\p{N}]+/gu;

export interface Snippet {
  readonly snippet: string;
  /** What of it matches: from and to, in UTF-16 units. */
  readonly ranges: readonly (readonly [number, number])[];
}

/** The different words of a query. One that begins another is left out: whoever has that, has it too. */
export function searchTerms(query: string): readonly string[] {
  const words = [...new Set(foldText(query.slice(0, CALL_QUERY_CHARS)).match(WORD))];
  return words
    .filter(word => !words.some(other => other !== word && other.startsWith(word)))
    .slice(0, MAX_TERMS);
}

/** The text on one line, cut around the first word that matches, to at most `maximum` units. */
export function searchSnippet(text: string, terms: readonly string[], maximum: number): Snippet {
  const line = text.replace(/\s+/g, ' ');
  const found = matchedRanges(line, terms);
  const from = snippetStart(line, found[0]?.[0], maximum);
  const to = snippetEnd(line, from, maximum);
  const body = line.slice(from, to);
  const lead = from > 0 ? '…' : '';
  const shown = body.trim();
  const start = from + body.indexOf(shown);
  const end = start + shown.length;
  return {
    snippet: `${lead}${shown}${to < line.length ? '…' : ''}`,
    ranges: found
      .filter(range => range[0] >= start && range[1] <= end)
      .map(range => [range[0] - start + lead.length, range[1] - start + lead.length]),
  };
}

/** Only as much of each word as was asked for. */
function matchedRanges(text: string, terms: readonly string[]): readonly [number, number][] {
  const ranges: [number, number][] = [];
  for (const { 0: word, index } of text.matchAll(WORD)) {
    const folded = foldText(word);
    const term = terms.find(each => folded.startsWith(each));
    if (term !== undefined) ranges.push([index, index + Math.min(term.length, word.length)]);
  }
  return ranges;
}

/** What stands before a match is worth a third of the room. */
function snippetStart(line: string, match: number | undefined, maximum: number): number {
  if (line.length <= maximum || match === undefined) return 0;
  const start = Math.max(0, Math.min(match - Math.floor(maximum / 3), line.length - maximum));
  const blank = start > 0 ? line.lastIndexOf(' ', start) : -1;
  return blank >= 0 && start - blank < WORD_REACH ? blank + 1 : start;
}

function snippetEnd(line: string, from: number, maximum: number): number {
  const end = Math.min(line.length, from + maximum);
  const blank = end < line.length ? line.lastIndexOf(' ', end) : -1;
  return blank > from + maximum / 2 ? blank : end;
}
