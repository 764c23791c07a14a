/** Keys are named as on a PC; a Mac has its own signs for them. */
import type { ClientPlatform } from '../ports/capabilities.ts';

export function macShortcutText(text: string, platform: ClientPlatform): string {
  return platform === 'darwin' ? text.replaceAll('Ctrl+', '⌘') : text;
}

/** For labels that a screen writes itself, such as "Alt+↑/↓" or "Del". */
export function shortcutLabel(text: string, platform: ClientPlatform): string {
  if (platform !== 'darwin') return text;
  const label = macShortcutText(text, platform).replaceAll('Alt+', '⌥');
  return label === 'Del' ? '⌦' : label;
}
