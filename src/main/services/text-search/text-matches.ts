/**
 * Finds and replaces in a text, line by line: a match never goes on in the next line, and an empty
 * one is none. So a replacement changes just what the search has shown.
 */
import { MAX_EDIT_BYTES } from '../../../domain/files/preview-kind.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { MatchedLine } from '../../../domain/search/text-matches.ts';
import { type TextQuery, textQueryRegExp } from '../../../domain/search/text-query.ts';
import { cutLine } from './matched-line.ts';
import { substituted } from './substituted.ts';

export const SEARCH_MATCHES_MAX = 2000;

export interface TextMatches {
  readonly lines: readonly MatchedLine[];
  readonly count: number;
}

/** Of one text among several, by its place in the list. */
export interface TextScanHit extends TextMatches {
  readonly index: number;
}

export interface ReplacedText {
  readonly text: string;
  readonly count: number;
}

export function textPattern(query: TextQuery): RegExp {
  const pattern = textQueryRegExp(query);
  if (!pattern) throw new VerdalError('search-invalid-pattern');
  return pattern;
}

export function textMatches(
  text: string,
  pattern: RegExp,
  limit = SEARCH_MATCHES_MAX,
): TextMatches {
  const lines: MatchedLine[] = [];
  let count = 0;
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    if (count >= limit) break;
    const ranges = matchesIn(line, pattern)
      .take(limit - count)
      .map(({ 0: match, index: start }) => [start, start + match.length] as const)
      .toArray();
    if (ranges.length === 0) continue;
    count += ranges.length;
    lines.push(cutLine(index + 1, line, ranges));
  }
  return { lines, count };
}

/** The texts share the limit. */
export function scanText(
  texts: readonly string[],
  query: TextQuery,
  limit: number,
): readonly TextScanHit[] {
  const pattern = textPattern(query);
  const hits: TextScanHit[] = [];
  let left = limit;
  for (const [index, text] of texts.entries()) {
    if (left <= 0) break;
    const found = textMatches(text, pattern, left);
    left -= found.count;
    if (found.count > 0) hits.push({ index, ...found });
  }
  return hits;
}

/** In the replacement of a regular expression "$1", "$&" and the like stand for what was found. */
export function replaceInText(text: string, query: TextQuery, replacement: string): ReplacedText {
  const pattern = textPattern(query);
  let count = 0;
  const replaceInLine = (line: string) => {
    let result = '';
    let end = 0;
    for (const match of matchesIn(line, pattern)) {
      const put = query.regexp ? substituted(replacement, match) : replacement;
      result += line.slice(end, match.index) + put;
      end = match.index + match[0].length;
      count += 1;
    }
    return result + line.slice(end);
  };
  // Every second piece is the end of a line, which stays what it was.
  const pieces = text
    .split(/(\r?\n)/)
    .map((piece, i) => (i % 2 === 0 ? replaceInLine(piece) : piece));
  return { text: pieces.join(''), count };
}

/** For the text of a file on a server, which takes no larger one. */
export function replaceRemoteContent(
  text: string,
  query: TextQuery,
  replacement: string,
): ReplacedText {
  const replaced = replaceInText(text, query, replacement);
  if (replaced.text !== text && Buffer.byteLength(replaced.text) > MAX_EDIT_BYTES) {
    throw new VerdalError('invalid-remote-file-write');
  }
  return replaced;
}

function matchesIn(line: string, pattern: RegExp): IteratorObject<RegExpExecArray> {
  return line.matchAll(pattern).filter(([match]) => match !== '');
}
