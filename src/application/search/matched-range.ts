import { foldText } from '../../domain/search/text-query.ts';
import { normalised } from './rank-results.ts';

/** Where in the text as it is shown the first match stands: its start and its end. */
export function matchedRange(text: string, query: string): readonly [number, number] | null {
  const wanted = normalised(query);
  if (wanted === '') return null;
  let folded = '';
  /** For each place in the folded text the character that it comes from. */
  const origins: { readonly start: number; readonly end: number }[] = [];
  let start = 0;
  for (const piece of text.match(/\s+|[^\s]/gu) ?? []) {
    const end = start + piece.length;
    const isBlank = /^\s/.test(piece);
    const form = isBlank ? (folded === '' ? '' : ' ') : foldText(piece);
    folded += form;
    for (let unit = 0; unit < form.length; unit++) origins.push({ start, end });
    start = end;
  }
  const index = folded.indexOf(wanted);
  const [first, last] = [origins[index], origins[index + wanted.length - 1]];
  return first && last ? [first.start, last.end] : null;
}
