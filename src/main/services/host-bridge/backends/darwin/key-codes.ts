/** The keys of a Mac by the names that an agent gives them. */
import { failure } from '../host-backend.ts';
import type { Validated } from '../shared/arguments.ts';
import { MAX_CHORD_KEYS, MAX_CHORDS, splitChord, splitChords } from '../shared/key-chords.ts';

/** Virtual key codes, by their names. Each code stands for a place on the US keyboard. */
const NAMES: readonly (readonly [code: number, ...names: string[]])[] = [
  ...[...'asdfhgzxcv'].map((letter, code) => [code, letter] as const),
  [11, 'b'],
  [12, 'q'],
  [13, 'w'],
  [14, 'e'],
  [15, 'r'],
  [16, 'y'],
  [17, 't'],
  [31, 'o'],
  [32, 'u'],
  [34, 'i'],
  [35, 'p'],
  [37, 'l'],
  [38, 'j'],
  [40, 'k'],
  [45, 'n'],
  [46, 'm'],
  [29, '0'],
  [18, '1'],
  [19, '2'],
  [20, '3'],
  [21, '4'],
  [23, '5'],
  [22, '6'],
  [26, '7'],
  [28, '8'],
  [25, '9'],
  [24, '=', 'equal', 'equals', 'plus', '+'],
  [27, '-', 'minus'],
  [30, ']', 'bracketright'],
  [33, '[', 'bracketleft'],
  [39, "'", 'quote'],
  [41, ';', 'semicolon'],
  [42, '\\', 'backslash'],
  [43, ',', 'comma'],
  [44, '/', 'slash'],
  [47, '.', 'period'],
  [50, '`', 'grave', 'backquote'],
  [36, 'enter', 'return'],
  [48, 'tab'],
  [49, 'space'],
  [51, 'backspace'],
  [53, 'esc', 'escape'],
  [57, 'capslock'],
  [114, 'insert', 'help'],
  [117, 'delete', 'del'],
  [115, 'home'],
  [119, 'end'],
  [116, 'pageup', 'pgup'],
  [121, 'pagedown', 'pgdn'],
  [123, 'left'],
  [124, 'right'],
  [125, 'down'],
  [126, 'up'],
  [55, 'cmd', 'command', 'win', 'meta', 'super'],
  [56, 'shift'],
  [58, 'alt', 'option'],
  [59, 'ctrl', 'control'],
  [60, 'rshift'],
  [61, 'ralt', 'roption'],
  [62, 'rctrl'],
  [63, 'fn'],
  ...[
    122, 120, 99, 118, 96, 97, 98, 100, 101, 109, 103, 111, 105, 107, 113, 106, 64, 79, 80, 90,
  ].map((code, index) => [code, `f${index + 1}`] as const),
];

export const MAC_KEY_CODES: ReadonlyMap<string, number> = new Map(
  NAMES.flatMap(([code, ...names]) => names.map(name => [name, code] as const)),
);

/** "cmd+s enter" becomes "55+1 36", which the input script reads. */
export function parseDarwinChords(keys: string): Validated<string> {
  const chords: string[] = [];
  for (const chord of splitChords(keys)) {
    const names = splitChord(chord);
    if (names.length === 0 || names.length > MAX_CHORD_KEYS) {
      return failure(`Некорректное сочетание клавиш «${chord}»`);
    }
    const codes: number[] = [];
    for (const name of names) {
      const code = MAC_KEY_CODES.get(name.toLowerCase());
      if (code === undefined) {
        return failure(`Неизвестная клавиша «${name}» в сочетании «${chord}»`);
      }
      codes.push(code);
    }
    chords.push(codes.join('+'));
  }
  if (chords.length === 0) return failure('Не указаны клавиши');
  if (chords.length > MAX_CHORDS) {
    return failure(`Слишком много сочетаний клавиш за один вызов (максимум ${MAX_CHORDS})`);
  }
  return { ok: true, value: chords.join(' ') };
}
