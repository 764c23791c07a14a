import type { Stretch, Turn } from '../engine/speech-engine.ts';
import { nearest } from '../words/languages.ts';

/** The shortest piece that a speaker gets inside of a phrase. */
const MIN_PIECE_SECONDS = 0.8;
const STEP = 0.1;

/** Cuts a phrase into the pieces of its speakers, which cover it without a gap. */
export function splitBySpeaker(phrase: Stretch, turns: readonly Turn[]): Turn[] {
  const near = turns.filter(turn => turn.end > phrase.start && turn.start < phrase.end);
  const first = near[0];
  if (!first) {
    return [{ ...phrase, speaker: nearest(turns, phrase)?.speaker ?? 0 }];
  }
  const pieces: Turn[] = [];
  for (let start = phrase.start; start < phrase.end; start += STEP) {
    const middle = Math.min(phrase.end, start + STEP / 2);
    const covering = near.find(turn => turn.start <= middle && middle < turn.end);
    const speaker = (covering ?? pieces.at(-1) ?? first).speaker;
    append(pieces, { start, end: Math.min(phrase.end, start + STEP), speaker });
  }
  return withoutScraps(pieces);
}

function withoutScraps(pieces: readonly Turn[]): Turn[] {
  const scrap = pieces.findIndex(({ start, end }) => end - start < MIN_PIECE_SECONDS);
  const lost = pieces[scrap];
  if (!lost || pieces.length === 1) return [...pieces];
  const joined: Turn[] = [];
  for (const [index, piece] of pieces.entries()) {
    if (index === scrap) continue;
    // Its time goes to the piece before it; that of the very first to the one after.
    if (index === scrap - 1) append(joined, { ...piece, end: lost.end });
    else if (scrap === 0 && index === 1) append(joined, { ...piece, start: lost.start });
    else append(joined, piece);
  }
  return withoutScraps(joined);
}

function append(pieces: Turn[], piece: Turn): void {
  const last = pieces.at(-1);
  if (last?.speaker === piece.speaker) pieces[pieces.length - 1] = { ...last, end: piece.end };
  else pieces.push(piece);
}
