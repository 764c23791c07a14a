/** Words with their times, made of the pieces of text that a recogniser gives. */
import type { TranscriptWord } from '../../../../../domain/calls/transcript.ts';

const STARTS_WORD = /^[▁\s]/u;
const LEADING_MARKS = /^[▁\s]+/u;
/** The recogniser's own remarks, such as what it couldn't make out. */
const SPECIAL = /^<[^>]*>$/u;
const CLOSING = /^[.,!?;:…)\]}»”’"'%]+$/u;
const OPENING = /^[([{«“‘]+$/u;

interface Begun {
  text: string;
  readonly at: number;
}

/** `timestamps` count from the start of the phrase, which lies at `offset` in the call. */
export function tokensToWords(
  tokens: readonly string[],
  timestamps: readonly number[],
  offset: number,
  phraseEnd: number,
): TranscriptWord[] {
  const timed = timestamps.length >= tokens.length;
  const timeOf = (index: number) =>
    offset +
    (timed
      ? (timestamps[index] ?? 0)
      : ((phraseEnd - offset) * index) / Math.max(1, tokens.length));
  const words: Begun[] = [];
  let opening: Begun | null = null;
  let atBoundary = false;
  for (const [index, token] of tokens.entries()) {
    if (SPECIAL.test(token)) continue;
    const startsWord: boolean = atBoundary || STARTS_WORD.test(token);
    const body = token.replace(LEADING_MARKS, '').trim();
    const word = words.at(-1);
    if (body === '') {
      atBoundary = startsWord;
    } else if (word && CLOSING.test(body)) {
      word.text += body;
    } else if (OPENING.test(body)) {
      opening ??= { text: '', at: timeOf(index) };
      opening.text += body;
    } else {
      atBoundary = false;
      if (word && !startsWord && !opening) {
        word.text += body;
      } else {
        words.push({ text: (opening?.text ?? '') + body, at: opening?.at ?? timeOf(index) });
        opening = null;
      }
    }
  }
  const last = words.at(-1);
  if (opening && last) last.text += opening.text;
  return withEnds(words, Math.max(0, phraseEnd));
}

export function joinWords(words: readonly Pick<TranscriptWord, 'text'>[]): string {
  return words
    .map(({ text }) => text.trim())
    .filter(text => text !== '')
    .join(' ');
}

/** A word lasts until the next one begins. */
function withEnds(words: readonly Begun[], end: number): TranscriptWord[] {
  let earliest = Number.NEGATIVE_INFINITY;
  const starts = words.map(({ at }) => {
    earliest = Math.min(end, Math.max(earliest, at));
    return earliest;
  });
  return words.map(({ text }, index) => ({
    text,
    start: starts[index] ?? end,
    end: starts[index + 1] ?? end,
  }));
}
