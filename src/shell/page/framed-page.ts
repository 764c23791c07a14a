/**
 * Runs in the frames of other sites, in a world of its own. They get nothing of the bridge; the shell only
 * hears of the user's keys that may choose from the menu.
 */
import { silenceBrowser } from './browser-functions.ts';
import { pressedShortcut } from './shortcut-name.ts';

declare const shellKeys: (keys: string) => void;

const isMac = navigator.platform.startsWith('Mac');
silenceBrowser(event => {
  // A page can make up events, but no keys.
  if (event.isTrusted) shellKeys(pressedShortcut(event, isMac));
});
