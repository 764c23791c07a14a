/** What pages of the web may show, in an agent's browser and in the user's own: never a file, nor us. */

const WEB = /^https?:\/\//i;
const PREVIEW = /^tarn-preview:\/\/[0-9a-f]{48}\//;
const BLANK = /^about:blank(?:[?#]|$)/i;
/** What a page writes into a frame of its own. */
const WRITTEN = /^(?:data:|blob:|about:srcdoc(?:[?#]|$))/i;

export function isWebAddress(url: string): boolean {
  return WEB.test(url);
}

export function isGuestAddress(url: string): boolean {
  return isWebAddress(url) || PREVIEW.test(url) || BLANK.test(url);
}

export function mayGuestNavigate(url: string, mainFrame: boolean): boolean {
  return isGuestAddress(url) || (!mainFrame && WRITTEN.test(url));
}
