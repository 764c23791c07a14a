/** A key or a shortcut, such as "Control+a", as the two events that a page gets of it. */

interface Key {
  readonly key: string;
  readonly code: string;
  readonly windowsVirtualKeyCode?: number;
  readonly text?: string;
}

export interface KeyEvent extends Key {
  readonly type: 'keyDown' | 'keyUp';
  readonly modifiers: number;
}

const MODIFIERS = new Map([
  ['Alt', 1],
  ['Control', 2],
  ['Ctrl', 2],
  ['Meta', 4],
  ['Cmd', 4],
  ['Shift', 8],
]);
const SHIFT = 8;

const NAMED_KEYS = new Map<string, Key>([
  ['Enter', { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' }],
  ['Space', { key: ' ', code: 'Space', windowsVirtualKeyCode: 32, text: ' ' }],
  ...(
    [
      ['Tab', 9],
      ['Escape', 27],
      ['Backspace', 8],
      ['Delete', 46],
      ['ArrowUp', 38],
      ['ArrowDown', 40],
      ['ArrowLeft', 37],
      ['ArrowRight', 39],
      ['Home', 36],
      ['End', 35],
      ['PageUp', 33],
      ['PageDown', 34],
    ] as const
  ).map(([name, code]) => [name, { key: name, code: name, windowsVirtualKeyCode: code }] as const),
]);

export function keyEvents(keys: string): readonly [KeyEvent, KeyEvent] {
  const parts = keys
    .split('+')
    .map(part => part.trim())
    .filter(part => part !== '');
  const main = parts.pop();
  if (main === undefined) throw new Error('Name a key, e.g. Enter or Control+a');
  const modifiers = parts.reduce((bits, part) => bits | modifier(part), 0);
  const { text, ...key } = NAMED_KEYS.get(main) ?? characterKey(main);
  const types = text !== undefined && (modifiers & ~SHIFT) === 0;
  return [
    { type: 'keyDown', ...key, modifiers, ...(types && { text }) },
    { type: 'keyUp', ...key, modifiers },
  ];
}

function modifier(name: string): number {
  const bit = MODIFIERS.get(name);
  if (bit === undefined) throw new Error(`Unknown modifier ${name}`);
  return bit;
}

/**
 * Only letters and digits have a key number of their own: that of a punctuation mark would name
 * another key, and press Delete for a full stop.
 */
function characterKey(name: string): Key {
  if ([...name].length !== 1) throw new Error(`Unknown key ${name}`);
  const upper = name.toUpperCase();
  if (!/^[A-Z0-9]$/.test(upper)) return { key: name, code: '', text: name };
  const code = `${/\d/.test(upper) ? 'Digit' : 'Key'}${upper}`;
  return { key: name, code, windowsVirtualKeyCode: upper.charCodeAt(0), text: name };
}
