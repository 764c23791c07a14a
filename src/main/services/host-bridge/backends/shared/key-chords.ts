/** Reads "ctrl+s enter": chords one after the other, each of keys pressed together. */
import { failure } from '../host-backend.ts';
import type { Validated } from './arguments.ts';

export const NO_KEYS = 'Не указаны клавиши';
const MAX_CHORDS = 32;
const MAX_CHORD_KEYS = 6;

/** Each chord as the codes that the system has for its keys. */
export type Chords = readonly (readonly number[])[];

/** `codeOf` knows the keys by their names in small letters. */
export function parseChords(
  keys: unknown,
  codeOf: (name: string) => number | undefined,
  tooLong = 'Некорректное',
): Validated<Chords> {
  if (typeof keys !== 'string') return failure('Параметр keys должен быть строкой');
  const chords: (readonly number[])[] = [];
  for (const chord of splitChords(keys)) {
    const names = splitChord(chord);
    if (names.length > MAX_CHORD_KEYS) return failure(`${tooLong} сочетание клавиш «${chord}»`);
    const codes: number[] = [];
    for (const name of names) {
      const code = codeOf(name.toLowerCase());
      if (code === undefined) {
        return failure(`Неизвестная клавиша «${name}» в сочетании «${chord}»`);
      }
      codes.push(code);
    }
    chords.push(codes);
  }
  if (chords.length === 0) return failure(NO_KEYS);
  if (chords.length > MAX_CHORDS) {
    return failure(`Слишком много сочетаний клавиш за один вызов (максимум ${MAX_CHORDS})`);
  }
  return { ok: true, value: chords };
}

/** As the input scripts read them: "17+83 13" is Ctrl with S, then Enter, on Windows. */
export function formatChords(chords: Chords): string {
  return chords.map(codes => codes.join('+')).join(' ');
}

export function splitChords(keys: string): readonly string[] {
  return keys.split(/\s+/).filter(chord => chord !== '');
}

/** A "+" with no name before it is the plus key: "ctrl++" is ctrl with plus, "ctrl+" is ctrl alone. */
export function splitChord(chord: string): readonly string[] {
  const names: string[] = [];
  let name = '';
  for (const character of chord) {
    if (character === '+' && name !== '') {
      names.push(name);
      name = '';
    } else name += character;
  }
  return name === '' ? names : [...names, name];
}
