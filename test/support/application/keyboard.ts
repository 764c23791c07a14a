/** Turns keys as people name them ("Control+Shift+K", "Enter") into the browser's key events. */

export interface KeyEvent {
  readonly type: 'keyDown' | 'rawKeyDown' | 'keyUp';
  readonly key: string;
  readonly code: string;
  readonly windowsVirtualKeyCode: number;
  readonly modifiers: number;
  readonly text?: string;
}

const MODIFIERS: Readonly<Record<string, { readonly bit: number; readonly keyCode: number }>> = {
  Alt: { bit: 1, keyCode: 18 },
  Control: { bit: 2, keyCode: 17 },
  Meta: { bit: 4, keyCode: 91 },
  Shift: { bit: 8, keyCode: 16 },
};

const NAMED_KEYS: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
};

const SIGNS: Readonly<Record<string, readonly [code: string, keyCode: number]>> = {
  ' ': ['Space', 32],
  ';': ['Semicolon', 186],
  '=': ['Equal', 187],
  ',': ['Comma', 188],
  '-': ['Minus', 189],
  '.': ['Period', 190],
  '/': ['Slash', 191],
  '`': ['Backquote', 192],
  '[': ['BracketLeft', 219],
  '\\': ['Backslash', 220],
  ']': ['BracketRight', 221],
  "'": ['Quote', 222],
};

/** Modifiers go down first and come up last, as under a hand. */
export function keyEvents(keys: string): readonly KeyEvent[] {
  const names = keys.split(/(?<=[^+])\+(?=.)/);
  const held = names.slice(0, -1).map(name => {
    const modifier = MODIFIERS[name];
    if (!modifier) throw new Error(`"${name}" in "${keys}" is no modifier`);
    return { name, ...modifier };
  });
  const modifiers = held.reduce((bits, { bit }) => bits | bit, 0);
  const press = { ...keyNamed(names.at(-1) ?? ''), modifiers };
  const text = modifiers & ~8 ? undefined : textOf(press.key);
  const around = held.map(({ name, keyCode }) => ({
    key: name,
    code: `${name}Left`,
    windowsVirtualKeyCode: keyCode,
    modifiers,
  }));
  return [
    ...around.map(key => ({ ...key, type: 'rawKeyDown' as const })),
    text === undefined ? { ...press, type: 'rawKeyDown' } : { ...press, type: 'keyDown', text },
    { ...press, type: 'keyUp' },
    ...around.reverse().map(key => ({ ...key, type: 'keyUp' as const })),
  ];
}

function keyNamed(name: string) {
  const named = NAMED_KEYS[name];
  if (named) return { key: name, code: name, windowsVirtualKeyCode: named };
  const functionKey = /^F(\d+)$/.exec(name);
  if (functionKey)
    return { key: name, code: name, windowsVirtualKeyCode: 111 + Number(functionKey[1]) };
  if ([...name].length !== 1) throw new Error(`no key is named "${name}"`);
  const upper = name.toUpperCase();
  if (/[A-Z]/.test(upper)) {
    return { key: name, code: `Key${upper}`, windowsVirtualKeyCode: upper.charCodeAt(0) };
  }
  if (/\d/.test(name)) {
    return { key: name, code: `Digit${name}`, windowsVirtualKeyCode: name.charCodeAt(0) };
  }
  const [code, keyCode] = SIGNS[name] ?? ['', 0];
  return { key: name, code, windowsVirtualKeyCode: keyCode };
}

function textOf(key: string): string | undefined {
  if (key === 'Enter') return '\r';
  return [...key].length === 1 ? key : undefined;
}
