/** Which keys of a real keyboard write a text, by the numbers that X11 has for them. */

/** From the upper left to the lower right, without what writes nothing. */
const KEYS = [
  ...[49, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21],
  ...[24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35],
  ...[38, 39, 40, 41, 42, 43, 44, 45, 46, 47, 48],
  ...[52, 53, 54, 55, 56, 57, 58, 59, 60, 61, 51],
];

/** What they write alone, and with Shift. */
const LAYOUTS = {
  us: [
    "`1234567890-=qwertyuiop[]asdfghjkl;'zxcvbnm,./\\",
    '~!@#$%^&*()_+QWERTYUIOP{}ASDFGHJKL:"ZXCVBNM<>?|',
  ],
  ru: [
    'ё1234567890-=йцукенгшщзхъфывапролджэячсмитьбю.\\',
    'Ё!"№;%:?*()_+ЙЦУКЕНГШЩЗХЪФЫВАПРОЛДЖЭЯЧСМИТЬБЮ,/',
  ],
} as const;

export type Layout = keyof typeof LAYOUTS;

const SHIFT = 50;
const NAMED: Readonly<Record<string, number>> = {
  ...{ Control: 37, Shift: SHIFT, Alt: 64, Meta: 133 },
  ...{ Escape: 9, Backspace: 22, Tab: 23, Enter: 36, ' ': 65, CapsLock: 66, Delete: 119 },
  ...{ Home: 110, ArrowUp: 111, PageUp: 112, ArrowLeft: 113, ArrowRight: 114 },
  ...{ F2: 68, ContextMenu: 135 },
  ...{ End: 115, ArrowDown: 116, PageDown: 117 },
};

/** Keys that are held down together. */
export type Chord = readonly number[];

export function keysFor(text: string, layout: Layout): readonly Chord[] {
  return [...text].map(sign => {
    const named = NAMED[sign === '\n' ? 'Enter' : sign];
    if (named) return [named];
    for (const [level, signs] of LAYOUTS[layout].entries()) {
      const key = KEYS[signs.indexOf(sign)];
      if (key) return level === 0 ? [key] : [SHIFT, key];
    }
    throw new Error(`no key of the layout "${layout}" writes "${sign}"`);
  });
}

/** "Control+Shift+k": letters are what stands on the keys in Latin, whatever they write now. */
export function shortcutKeys(keys: string): Chord {
  const names = keys.split(/(?<=[^+])\+(?=.)/);
  return names.flatMap(name => {
    if (NAMED[name]) return NAMED[name];
    if (name.length > 1) throw new Error(`no key is called "${name}"`);
    return keysFor(name.toLowerCase(), 'us').flat();
  });
}
