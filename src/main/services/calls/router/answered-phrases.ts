/** Reads what a speech-to-text service answers: phrases, with words that may come in a list of their own. */
import type { TranscriptSegment, TranscriptWord } from '../../../../domain/calls/transcript.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { joinWords } from '../speech/words/transcript-words.ts';

export type AnsweredPhrase = Omit<TranscriptSegment, 'id'>;
type Phrase = Omit<AnsweredPhrase, 'words' | 'language'>;

/** How far a word may lie outside of its phrase. */
const BEFORE_SECONDS = 0.05;
const AFTER_SECONDS = 0.5;

const LANGUAGES = new Map([
  ['russian', 'ru'],
  ['english', 'en'],
  ['german', 'de'],
  ['french', 'fr'],
  ['spanish', 'es'],
  ['italian', 'it'],
  ['ukrainian', 'uk'],
  ['polish', 'pl'],
  ['portuguese', 'pt'],
  ['dutch', 'nl'],
]);

/** Takes a code of two letters or an English name. */
export function languageCode(text: string): string | null {
  const language = text.trim().toLowerCase();
  return /^[a-z]{2}$/.test(language) ? language : (LANGUAGES.get(language) ?? null);
}

/** All phrases are the speaker's. */
export function phrasesOfVerbose(answer: unknown, speaker: string): AnsweredPhrase[] {
  return phrasesOfResponse(answer, speaker, false);
}

/** The answer tells its speakers apart: they become "s1", "s2" and so on. */
export function phrasesOfDiarized(answer: unknown): AnsweredPhrase[] {
  return phrasesOfResponse(answer, 's1', true);
}

function phrasesOfResponse(answer: unknown, speaker: string, diarize: boolean): AnsweredPhrase[] {
  if (!isRecord(answer)) return [];
  const segments = Array.isArray(answer.segments) ? answer.segments.filter(isRecord) : [];
  const isLabelled = diarize && segments.some(segment => labelOf(segment) !== '');
  const labels = [...new Set(segments.map(labelOf))];
  const speakerOf = (segment: Readonly<Record<string, unknown>>) =>
    isLabelled ? `s${labels.indexOf(labelOf(segment)) + 1}` : speaker;

  const words = wordsOf(answer.words);
  const phrases = segments.flatMap(segment => {
    const said = spanOf(segment, segment.text);
    return said ? [{ speaker: speakerOf(segment), ...said }] : [];
  });
  const text = typeof answer.text === 'string' ? answer.text.trim() : '';
  if (phrases.length === 0 && text !== '') {
    const start = words[0]?.start ?? 0;
    const end = Math.max(start, secondsOf(answer.duration) ?? words.at(-1)?.end ?? 0);
    phrases.push({ speaker, start, end, text });
  }

  const language = typeof answer.language === 'string' ? languageCode(answer.language) : null;
  const find = wordsByStart(words);
  const overlapping = isLabelled ? overlappingPhrases(phrases) : new Set<Phrase>();
  return phrases.map((phrase, index) => {
    // A word between two phrases belongs to one of them only.
    const next = (phrases[index + 1]?.start ?? Number.POSITIVE_INFINITY) - BEFORE_SECONDS;
    const until = Math.min(next, phrase.end + AFTER_SECONDS);
    const own = overlapping.has(phrase) ? [] : find(phrase.start - BEFORE_SECONDS, until);
    const spoken = joinWords(own);
    const fits = own.length > 0 && (!isLabelled || spoken === phrase.text.replace(/\s+/g, ' '));
    return {
      ...phrase,
      text: fits && !isLabelled ? spoken : phrase.text,
      words: fits ? own : spreadWords(phrase),
      language,
    };
  });
}

/** Without one it is empty. */
function labelOf({ speaker }: Readonly<Record<string, unknown>>): string {
  return typeof speaker === 'string' || typeof speaker === 'number' ? String(speaker) : '';
}

function wordsOf(list: unknown): TranscriptWord[] {
  if (!Array.isArray(list)) return [];
  return list.filter(isRecord).flatMap(entry => spanOf(entry, entry.word) ?? []);
}

function spanOf(
  entry: Readonly<Record<string, unknown>>,
  words: unknown,
): { readonly text: string; readonly start: number; readonly end: number } | null {
  const text = typeof words === 'string' ? words.trim() : '';
  const start = secondsOf(entry.start);
  const end = secondsOf(entry.end);
  if (text === '' || start === null || end === null) return null;
  return { text, start, end: Math.max(start, end) };
}

function secondsOf(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : null;
}

/** Finds the words that begin within a time, in the order of the answer. */
function wordsByStart(
  words: readonly TranscriptWord[],
): (from: number, until: number) => readonly TranscriptWord[] {
  const sorted = words
    .map((word, place) => ({ word, place }))
    .sort((a, b) => a.word.start - b.word.start);
  const firstFrom = (time: number) => {
    let low = 0;
    let high = sorted.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((sorted[middle]?.word.start ?? time) < time) low = middle + 1;
      else high = middle;
    }
    return low;
  };
  return (from, until) =>
    sorted
      .slice(firstFrom(from), firstFrom(until))
      .sort((a, b) => a.place - b.place)
      .map(({ word }) => word);
}

/** Who talks at the same time can't be told by the times of words. */
function overlappingPhrases(phrases: readonly Phrase[]): ReadonlySet<Phrase> {
  const found = new Set<Phrase>();
  const sorted = phrases.toSorted((a, b) => a.start - b.start);
  let latestEnd = 0;
  for (const [index, phrase] of sorted.entries()) {
    const next = sorted[index + 1];
    if (phrase.start < latestEnd || (next && next.start < phrase.end)) found.add(phrase);
    latestEnd = Math.max(latestEnd, phrase.end);
  }
  return found;
}

/** Words without times of their own share those of their phrase evenly. */
function spreadWords({ text, start, end }: Phrase): TranscriptWord[] {
  const words = text.split(/\s+/);
  const length = (end - start) / words.length;
  return words.map((word, index) => ({
    text: word,
    start: start + index * length,
    end: index === words.length - 1 ? end : start + (index + 1) * length,
  }));
}
