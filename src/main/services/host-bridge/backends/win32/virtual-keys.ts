/** The keys of Windows by the names that an agent gives them. */
import type { Validated } from '../shared/arguments.ts';
import { type Chords, parseChords } from '../shared/key-chords.ts';

/** Those of signs stand for places on the US keyboard. */
const VK: ReadonlyMap<string, number> = new Map(
  Object.entries({
    'ctrl control': 17,
    lctrl: 162,
    rctrl: 163,
    'alt menu option': 18,
    lalt: 164,
    'ralt altgr': 165,
    shift: 16,
    lshift: 160,
    rshift: 161,
    'win meta super cmd command lwin': 91,
    rwin: 92,
    'enter return': 13,
    tab: 9,
    space: 32,
    backspace: 8,
    'delete del': 46,
    'insert ins': 45,
    'esc escape': 27,
    up: 38,
    down: 40,
    left: 37,
    right: 39,
    home: 36,
    end: 35,
    'pageup pgup': 33,
    'pagedown pgdn': 34,
    capslock: 20,
    numlock: 144,
    scrolllock: 145,
    'printscreen prtsc': 44,
    pause: 19,
    'apps contextmenu': 93,
    volumeup: 175,
    volumedown: 174,
    volumemute: 173,
    mediaplaypause: 179,
    medianext: 176,
    mediaprev: 177,
    'minus -': 189,
    'plus + equal equals =': 187,
    'comma ,': 188,
    'period .': 190,
    'slash /': 191,
    'semicolon ;': 186,
    "quote '": 222,
    'backslash \\': 220,
    'bracketleft [': 219,
    'bracketright ]': 221,
    'grave backquote `': 192,
  }).flatMap(([names, code]) => names.split(' ').map(name => [name, code] as const)),
);

const FIRST_FUNCTION_KEY = 112;
const FIRST_PAD_DIGIT = 96;

function win32VirtualKey(key: string): number | undefined {
  const known = VK.get(key);
  if (known !== undefined) return known;
  // Letters and digits have the codes of their capital characters.
  if (/^[a-z0-9]$/.test(key)) return key.toUpperCase().charCodeAt(0);
  const functionKey = /^f([1-9]|1\d|2[0-4])$/.exec(key)?.[1];
  if (functionKey) return FIRST_FUNCTION_KEY - 1 + Number(functionKey);
  const padDigit = /^(?:numpad|kp)(\d)$/.exec(key)?.[1];
  return padDigit ? FIRST_PAD_DIGIT + Number(padDigit) : undefined;
}

export function parseWin32Chords(keys: unknown): Validated<Chords> {
  return parseChords(keys, win32VirtualKey, 'Слишком длинное');
}
