/** Whether a model's quotes are really in the transcript. Nothing without one gets into a summary. */
import type { TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import { foldText } from '../../../../domain/search/text-query.ts';

/** Models repair a word or two of what speech recognition wrote. */
const MIN_SHARE = 0.8;
const MIN_WORDS = 3;

/** Segments are replaced, never changed. */
const normalized = new WeakMap<TranscriptSegment, string>();

export interface Quote {
  readonly quote: string;
  /** The line that the model named, from 1; null when it named none. */
  readonly line: number | null;
}

export interface QuoteReach {
  /** Where to look, counted from the named line. */
  readonly offsets: readonly number[];
  /** Whether it may stand anywhere else. */
  readonly anywhere: boolean;
}

/** Words and numbers alone, each parted from the next by one blank. */
export function normalizeQuote(text: string): string {
  return foldText(text)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}

export function quoteIn(quote: string, text: string): boolean {
  return isQuoted(normalizeQuote(quote), normalizeQuote(text));
}

export function quotedSegment(
  { quote, line }: Quote,
  segments: readonly TranscriptSegment[],
  { offsets, anywhere }: QuoteReach,
): TranscriptSegment | undefined {
  const wanted = normalizeQuote(quote);
  const named = (line ?? 0) - 1;
  const near = offsets.map(offset => segments[named + offset]);
  const holds = (segment: TranscriptSegment | undefined) =>
    segment !== undefined && isQuoted(wanted, normalizedText(segment));
  return near.find(holds) ?? (anywhere ? segments.find(holds) : undefined);
}

export function normalizedText(segment: TranscriptSegment): string {
  const known = normalized.get(segment) ?? normalizeQuote(segment.text);
  normalized.set(segment, known);
  return known;
}

/** Both are normalized. */
function isQuoted(quote: string, text: string): boolean {
  if (quote === '') return false;
  if (text.includes(quote)) return true;
  const words = quote.split(' ');
  if (words.length < MIN_WORDS) return false;
  const spoken = text.split(' ');
  let place = 0;
  const found = words.filter(word => {
    const at = spoken.indexOf(word, place);
    if (at >= 0) place = at + 1;
    return at >= 0;
  });
  return found.length / words.length >= MIN_SHARE;
}
