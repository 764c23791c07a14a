/** The symbols that X11 has for keys, by the names that an agent gives them. */

/** A sign's own number, marked as one: the same for every keyboard layout. */
export function signSymbol(sign: string): number {
  return 0x01000000 | (sign.codePointAt(0) ?? 0);
}

export const RETURN = 0xff0d;
export const TAB = 0xff09;
export const SHIFT = 0xffe1;
const CONTROL = 0xffe3;
const ALT = 0xffe9;
const SUPER = 0xffeb;
const F1 = 0xffbe;

export const MODIFIERS: ReadonlySet<number> = new Set([CONTROL, ALT, SHIFT, SUPER]);

const KEYS: ReadonlyMap<string, number> = new Map([
  ...named(CONTROL, 'ctrl', 'control'),
  ...named(ALT, 'alt', 'option'),
  ...named(SHIFT, 'shift'),
  ...named(SUPER, 'win', 'meta', 'super', 'cmd'),
  ...named(RETURN, 'enter', 'return'),
  ...named(TAB, 'tab'),
  ...named(0xff1b, 'esc', 'escape'),
  ...named(0xff08, 'backspace'),
  ...named(0xffff, 'delete', 'del'),
  ...named(0xff63, 'insert'),
  ...named(0xff51, 'left'),
  ...named(0xff52, 'up'),
  ...named(0xff53, 'right'),
  ...named(0xff54, 'down'),
  ...named(0xff50, 'home'),
  ...named(0xff57, 'end'),
  ...named(0xff55, 'pageup', 'pgup'),
  ...named(0xff56, 'pagedown', 'pgdn'),
  ...named(0xffe5, 'capslock'),
  ...named(0xff7f, 'numlock'),
  ...named(0xff61, 'printscreen'),
  ...named(0xff13, 'pause'),
  ...named(0xff67, 'contextmenu', 'apps'),
  ...named(signSymbol(' '), 'space'),
  ...named(signSymbol('-'), 'minus', '-'),
  ...named(signSymbol('+'), 'plus', '+'),
  ...named(signSymbol('='), 'equal', '='),
  ...named(signSymbol(','), 'comma', ','),
  ...named(signSymbol('.'), 'period', '.'),
  ...named(signSymbol('/'), 'slash', '/'),
  ...named(signSymbol(';'), 'semicolon', ';'),
  ...named(signSymbol("'"), 'quote', "'"),
  ...named(signSymbol('\\'), 'backslash', '\\'),
  ...named(signSymbol('['), 'bracketleft', '['),
  ...named(signSymbol(']'), 'bracketright', ']'),
  ...named(signSymbol('`'), 'grave', '`'),
]);

function named(
  symbol: number,
  ...names: readonly string[]
): readonly (readonly [string, number])[] {
  return names.map(name => [name, symbol]);
}

export function symbolOf(name: string): number | undefined {
  if (/^[a-z0-9]$/.test(name)) return signSymbol(name);
  const [, number] = /^f([1-9]|1\d|2[0-4])$/.exec(name) ?? [];
  return number ? F1 + Number(number) - 1 : KEYS.get(name);
}
