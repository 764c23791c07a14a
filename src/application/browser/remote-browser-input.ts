/** What the user's hands mean on the picture of a browser that isn't in the window. */
import {
  isRemoteBrowserUrl,
  REMOTE_BROWSER_KEYS,
  REMOTE_BROWSER_SCROLL_MAX,
} from '../../domain/browser/remote-browser.ts';
import { normalizeAddress } from './address-bar.ts';

interface Size {
  readonly width: number;
  readonly height: number;
}

interface Box extends Size {
  readonly left: number;
  readonly top: number;
}

/** The pixel of the view under the pointer; null beside the picture, which fits its box by its shape. */
export function framePoint(
  box: Box,
  view: Size,
  clientX: number,
  clientY: number,
): { readonly x: number; readonly y: number } | null {
  const scale = Math.min(box.width / view.width, box.height / view.height);
  const x = Math.floor((clientX - box.left - (box.width - view.width * scale) / 2) / scale);
  const y = Math.floor((clientY - box.top - (box.height - view.height * scale) / 2) / scale);
  return x >= 0 && x < view.width && y >= 0 && y < view.height ? { x, y } : null;
}

export function wheelDelta(deltaY: number): number {
  const most = REMOTE_BROWSER_SCROLL_MAX;
  return Math.max(-most, Math.min(most, Math.round(deltaY)));
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

/** Null for a key that isn't sent: text goes by a field of its own. */
export function remoteBrowserKey({ key, ctrlKey, metaKey, shiftKey }: KeyPress) {
  const name =
    (ctrlKey || metaKey) && key.toLowerCase() === 'a'
      ? 'Control+A'
      : shiftKey && key === 'Tab'
        ? 'Shift+Tab'
        : key;
  return REMOTE_BROWSER_KEYS.find(known => known === name) ?? null;
}

/** Null where such a browser may not go. */
export function remoteBrowserAddress(text: string): string | null {
  const url = normalizeAddress(text);
  return url !== null && isRemoteBrowserUrl(url) ? url : null;
}
