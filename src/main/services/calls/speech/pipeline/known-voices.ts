/** Recognises the speakers of one part of a call in the next ones. */
import { cosine, SAME_VOICE_SIMILARITY, type Voice } from './voiceprints.ts';

export class KnownVoices {
  readonly #voices: Voice[] = [];

  /** Gives each speaker a number that holds for the whole call. */
  match(speakers: readonly Voice[]): number[] {
    const pairs = speakers
      .flatMap(({ print }, speaker) =>
        this.#voices.map((voice, known) => {
          const alike = print && voice.print ? cosine(print, voice.print) : 0;
          return { speaker, known, alike };
        }),
      )
      .filter(({ alike }) => alike >= SAME_VOICE_SIMILARITY)
      .toSorted((a, b) => b.alike - a.alike);
    const numbers = new Map<number, number>();
    const taken = new Set<number>();
    for (const { speaker, known } of pairs) {
      if (numbers.has(speaker) || taken.has(known)) continue;
      numbers.set(speaker, known);
      taken.add(known);
    }
    return speakers.map((voice, speaker) => {
      const known = numbers.get(speaker);
      if (known === undefined) return this.#voices.push(voice) - 1;
      this.#voices[known] = blend(this.#voices[known] ?? voice, voice);
      return known;
    });
  }
}

/** The more of a voice was heard, the more its print counts. */
function blend(known: Voice, heard: Voice): Voice {
  const { print } = heard;
  if (!print || !known.print) return known;
  const seconds = known.seconds + heard.seconds;
  const total = seconds || 1;
  const mean = known.print.map(
    (value, at) => (value * known.seconds + (print[at] ?? 0) * heard.seconds) / total,
  );
  return { print: mean, seconds };
}
