import { splitChord } from '../backends/shared/key-chords.ts';

const META = new Set(['win', 'lwin', 'rwin', 'cmd', 'command', 'meta', 'super']);
const ALT = new Set(['alt', 'lalt', 'ralt', 'roption', 'altgr', 'menu', 'option']);
const CONTROL = new Set(['ctrl', 'control', 'lctrl', 'rctrl']);
const ESCAPES = ['esc', 'escape'];
const MAC_WITH_META = ['space', '`', 'grave', 'backquote', 'h', 'q', 'm'];
const MAC_WITH_CONTROL = ['up', 'down', 'left', 'right', 'space'];

/** Whether the keys bring another application forward, or the system's own menus: past every check. */
export function switchingChord(chord: string, platform: 'darwin' | 'linux' | 'win32'): boolean {
  const keys = splitChord(chord.toLowerCase());
  const holds = (modifiers: ReadonlySet<string>) => keys.some(key => modifiers.has(key));
  const has = (names: readonly string[]) => names.some(name => keys.includes(name));
  if (has(['tab']) && (holds(ALT) || holds(META))) return true;
  if (has(ESCAPES) && (holds(ALT) || holds(CONTROL))) return true;
  if (platform !== 'darwin') return holds(META);
  return (holds(META) && has(MAC_WITH_META)) || (holds(CONTROL) && has(MAC_WITH_CONTROL));
}

export function pressesEscape(chord: string): boolean {
  return ESCAPES.includes(splitChord(chord.toLowerCase()).at(-1) ?? '');
}
