/** Reads "ctrl+s enter": chords one after the other, each of keys pressed together. */

export const MAX_CHORDS = 32;
export const MAX_CHORD_KEYS = 6;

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
