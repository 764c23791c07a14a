/** Which language a phrase, and a whole call, is taken to be in. */
import type { RecognizerName } from '../engine/speech-engine.ts';

/** In less than this no language can be told. */
export const MIN_LANGUAGE_SECONDS = 1.5;

interface Span {
  readonly start: number;
  readonly end: number;
}

interface SpokenPhrase extends Span {
  readonly speaker: string;
  readonly language: string | null;
}

function isRussian(language: string | null): boolean {
  return /^(?:ru|rus|russian)(?:[-_].*)?$/i.test(language?.trim() ?? '');
}

export function pickRecognizer(language: string | null): RecognizerName {
  return isRussian(language) ? 'gigaam' : 'parakeet';
}

/** Short phrases take over the language that their speaker uses nearby. */
export function smoothLanguages<P extends SpokenPhrase>(
  phrases: readonly P[],
  minimum = MIN_LANGUAGE_SECONDS,
): P[] {
  const isLong = ({ start, end }: Span) => end - start >= minimum;
  const donors = Map.groupBy(
    phrases.filter(phrase => isLong(phrase) && phrase.language),
    ({ speaker }) => speaker,
  );
  return phrases.map(phrase => {
    if (isLong(phrase)) return phrase;
    const donor = nearest(donors.get(phrase.speaker) ?? [], phrase);
    return donor ? { ...phrase, language: donor.language } : phrase;
  });
}

/** The language that is spoken the longest. */
export function callLanguage(
  segments: readonly (Span & { readonly language?: string | null })[],
): string | null {
  const seconds = new Map<string, number>();
  for (const { language, start, end } of segments) {
    if (!language) continue;
    seconds.set(language, (seconds.get(language) ?? 0) + Math.max(0, end - start));
  }
  let longest: [string, number] | undefined;
  for (const entry of seconds) if (!longest || entry[1] > longest[1]) longest = entry;
  return longest?.[0] ?? null;
}

/** The span with the smallest gap to `span`; the first of several. */
export function nearest<S extends Span>(spans: readonly S[], span: Span): S | undefined {
  let best: S | undefined;
  let smallest = Number.POSITIVE_INFINITY;
  for (const candidate of spans) {
    const gap = Math.max(0, span.start - candidate.end, candidate.start - span.end);
    if (gap < smallest) {
      best = candidate;
      smallest = gap;
    }
  }
  return best;
}
