/** A browser that isn't in the window: shown as still pictures, and driven by what the user does to them. */

/** In bytes of the picture itself. */
export const REMOTE_BROWSER_IMAGE_MAX = 512 * 1024;
export const REMOTE_BROWSER_WIDTH_MAX = 1280;
export const REMOTE_BROWSER_HEIGHT_MAX = 720;
export const REMOTE_BROWSER_URL_MAX = 2048;
/** Of what is typed at once, into a page or into its dialog. */
export const REMOTE_BROWSER_TEXT_MAX = 2000;
export const REMOTE_BROWSER_SCROLL_MAX = 2000;

/** The only keys that are pressed from afar. */
export const REMOTE_BROWSER_KEYS = [
  'Enter',
  'Tab',
  'Shift+Tab',
  'Backspace',
  'Delete',
  'Escape',
  'ArrowUp',
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'Home',
  'End',
  'PageUp',
  'PageDown',
  'Control+A',
  'Meta+A',
] as const;

/** Which state of which browser a view shows. */
export function viewIdentity(view: {
  readonly scope: string;
  readonly instanceId: string;
  readonly revision: number;
}): string {
  return [view.scope, view.instanceId, view.revision].join(':');
}

/** Whether such a browser may be sent there: web pages only, and no password travels in an address. */
export function isRemoteBrowserUrl(text: string): boolean {
  if (text === 'about:blank') return true;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for.
  if (text.length > REMOTE_BROWSER_URL_MAX || /[\u0000-\u0020\u007f]/.test(text)) return false;
  const url = URL.parse(text);
  const isWeb = url?.protocol === 'https:' || url?.protocol === 'http:';
  return isWeb && url.username === '' && url.password === '';
}
