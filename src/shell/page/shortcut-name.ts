/** The one way to write keys that are pressed together, for pages and shell: "Mod+Alt+Shift+n". */
import { shortcutKey } from '../../shared/shortcut-key.ts';

export function pressedShortcut(event: KeyboardEvent, isMac: boolean): string {
  const mod = isMac ? event.metaKey : event.ctrlKey;
  return nameOf(mod, event.altKey, event.shiftKey, shortcutKey(event));
}

/** From how menus write it: "CmdOrCtrl+Alt+Shift+N". */
export function menuShortcut(shortcut: string): string {
  const [key = '', ...modifiers] = shortcut.split(/(?<=[^+])\+/).toReversed();
  const has = (name: string) => modifiers.includes(name);
  return nameOf(
    has('CmdOrCtrl'),
    has('Alt'),
    has('Shift'),
    key.length === 1 ? key.toLowerCase() : key,
  );
}

function nameOf(mod: boolean, alt: boolean, shift: boolean, key: string): string {
  return `${mod ? 'Mod+' : ''}${alt ? 'Alt+' : ''}${shift ? 'Shift+' : ''}${key}`;
}
