/** Runs in every frame of the application's pages before the page's own scripts, in their world. */
import type { HostSettings, PageWish } from './messages.ts';
import { WorldLink } from './world-link.ts';

declare const shellSettings: HostSettings;

const bridge = new WorldLink(shellSettings.linkSecret, 'page', (name, api) => {
  Object.defineProperty(globalThis, String(name), { value: api, enumerable: true });
});

const wish = (wish: PageWish) => {
  bridge.callFirst(wish);
};

globalThis.open = url => {
  wish({ kind: 'new-window', url: new URL(url ?? 'about:blank', document.baseURI).href });
  return null;
};

if (self === top) globalThis.close = () => wish({ kind: 'close' });
