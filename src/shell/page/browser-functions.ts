import { shortcutKey } from '../../shared/shortcut-key.ts';

/**
 * Keeps the keys and menus of the browser out of the application's windows. `onKeys` hears of those that
 * the page has no use for either.
 */
export function silenceBrowser(onKeys: (event: KeyboardEvent) => void = () => {}): void {
  const silenceKey = (event: KeyboardEvent) => {
    if (event.defaultPrevented) return;
    const isBrowsers = isBrowserKey(event);
    if (isBrowsers) event.preventDefault();
    // Where Alt gives other signs, these are typed.
    const isTyped = event.getModifierState('AltGraph');
    if (isBrowsers || (event.ctrlKey && event.altKey && !isTyped)) onKeys(event);
  };

  // The page's own listeners come first, though they are added later: they would take a key that
  // is silenced for one that has been handled.
  const listenLast = () => {
    removeEventListener('keydown', silenceKey);
    addEventListener('keydown', silenceKey);
  };
  addEventListener('keydown', listenLast, { capture: true });
  addEventListener('contextmenu', event => event.preventDefault());
  // A file that is dropped beside its target would be opened in place of the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, event => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'none';
    });
  }
}

/** What people edit and select with. */
const TEXT_KEYS = /^([abcivxyz]|Arrow.*|Home|End|Backspace|Delete|Insert|Enter| )$/;
const SHIFTED_TEXT_KEYS = /^([vz]|Arrow.*|Home|End)$/;

/** Whether people mean the browser, or the application in its place, and not a text. */
export function isBrowserKey(event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  const key = shortcutKey(event);
  if (/^F\d+$/.test(key)) return !altKey;
  if (key === 'Escape') return shiftKey;
  // With Alt these may type characters.
  if (altKey || !(ctrlKey || metaKey)) return false;
  return shiftKey ? !SHIFTED_TEXT_KEYS.test(key) : !TEXT_KEYS.test(key);
}
