/** The one rule by which shell and pages tell the key of a shortcut, whatever the keyboard's layout. */
interface KeyPress {
  /** What the layout makes of the key. */
  readonly key: string;
  /** Its place on the keyboard. */
  readonly code: string;
}

/** Many layouts with Latin letters give brackets only with AltGr, which no shortcut can have. */
const BRACKETS = new Map([
  ['BracketLeft', '['],
  ['BracketRight', ']'],
]);
const SIGNS = new Map([
  ['Backquote', '`'],
  ['Minus', '-'],
  ['Equal', '='],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
]);

/**
 * The key as shortcuts name it: "a", "0", "[", "Enter". A Latin letter, a digit or a sign counts
 * wherever the layout has put it (Dvorak, AZERTY). Any other letter (Russian) stands for what an
 * English keyboard has at its place. Never compare `key` or `code` with a letter or sign yourself.
 */
export function shortcutKey({ key, code }: KeyPress): string {
  if (/^[a-z]$/i.test(key)) return key.toLowerCase();
  const isNamed = /^[A-Z]\w+$/.test(key) && key !== 'Dead';
  if (isNamed) return key;
  return BRACKETS.get(code) ?? (/^[ -~]$/.test(key) ? key : (englishKeyAt(code) ?? key));
}

function englishKeyAt(code: string): string | undefined {
  return /^(?:Key|Digit)(.)$/.exec(code)?.[1]?.toLowerCase() ?? SIGNS.get(code);
}
