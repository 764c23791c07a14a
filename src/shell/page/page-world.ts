/** Runs in every frame of the application's pages before the page's own scripts, in their world. */
import type { HostSettings } from './messages.ts';
import { WorldLink } from './world-link.ts';

declare const shellSettings: HostSettings;

const bridge = new WorldLink(shellSettings.linkSecret, 'page', (name, api) => {
  Object.defineProperty(globalThis, String(name), { value: api, enumerable: true });
});

/** The application's windows are opened by the application alone; a page only says what it wants. */
globalThis.open = url => {
  bridge.callFirst(new URL(url ?? 'about:blank', document.baseURI).href);
  return null;
};
