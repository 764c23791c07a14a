/** Corrects the text of a phrase, while the words that stay keep their times. */
import type { TranscriptSegment, TranscriptWord } from './transcript.ts';

export function editSegment(segment: TranscriptSegment, text: string): TranscriptSegment {
  const texts = text.split(/\s+/).filter(word => word !== '');
  const matches = commonWords(
    segment.words.map(word => comparable(word.text)),
    texts.map(comparable),
  );
  const kept = matches.map(index => (index === undefined ? undefined : segment.words[index]));
  return { ...segment, text: texts.join(' '), words: timed(segment, texts, kept) };
}

/** For each new word the index of the old one that it is; both lists keep their order. */
function commonWords(
  old: readonly string[],
  now: readonly string[],
): readonly (number | undefined)[] {
  const lengths = commonLengths(old, now);
  const width = now.length + 1;
  const matches = new Array<number | undefined>(now.length).fill(undefined);
  for (let i = 0, j = 0; i < old.length && j < now.length; ) {
    if (old[i] !== '' && old[i] === now[j]) matches[j++] = i++;
    else if (at(lengths, (i + 1) * width + j) >= at(lengths, i * width + j + 1)) i += 1;
    else j += 1;
  }
  return matches;
}

/** How many words the rests of both lists have in common, from each place in them. */
function commonLengths(old: readonly string[], now: readonly string[]): Uint16Array {
  const width = now.length + 1;
  const lengths = new Uint16Array((old.length + 1) * width);
  for (let i = old.length - 1; i >= 0; i -= 1) {
    for (let j = now.length - 1; j >= 0; j -= 1) {
      const below = (i + 1) * width + j;
      const right = i * width + j + 1;
      lengths[i * width + j] =
        old[i] !== '' && old[i] === now[j]
          ? at(lengths, below + 1) + 1
          : Math.max(at(lengths, below), at(lengths, right));
    }
  }
  return lengths;
}

function at(lengths: Uint16Array, index: number): number {
  return lengths[index] ?? 0;
}

/** New words share evenly the time between those that stayed. */
function timed(
  segment: TranscriptSegment,
  texts: readonly string[],
  kept: readonly (TranscriptWord | undefined)[],
): readonly TranscriptWord[] {
  const inside = (time: number) => Math.min(Math.max(time, segment.start), segment.end);
  const words: TranscriptWord[] = [];
  let last = segment.start;
  while (words.length < texts.length) {
    const first = words.length;
    const found = kept.findIndex((word, index) => index >= first && word !== undefined);
    const next = found < 0 ? texts.length : found;
    const until = Math.max(last, inside(kept[next]?.start ?? segment.end));
    const count = next - first;
    const share = (until - last) / count;
    for (const [index, text] of texts.slice(first, next).entries()) {
      const end = index === count - 1 ? until : last + share * (index + 1);
      words.push({ text, start: last + share * index, end });
    }
    if (count > 0) last = until;
    const word = kept[next];
    const text = texts[next];
    if (!word || text === undefined) continue;
    const start = Math.max(last, inside(word.start));
    last = Math.max(start, inside(word.end));
    words.push({ text, start, end: last });
  }
  return words;
}

/** Case and punctuation don't make another word. */
function comparable(word: string): string {
  return word.toLowerCase().replace(/[\p{P}\p{S}]/gu, '');
}
