import { type TextQuery, textQueryRegExp } from '../../../domain/search/text-query.ts';

/**
 * What will stand in the place of a match. It is told from the match alone: an expression that looks
 * at what stands around it may give another text.
 */
export function replacementPreview(
  query: TextQuery,
  replacement: string,
): (matched: string) => string {
  const all = query.regexp ? textQueryRegExp(query) : null;
  if (!all) return () => replacement;
  const once = new RegExp(all.source, all.flags.replace('g', ''));
  return matched => matched.replace(once, replacement);
}
