/** Runs in every frame of the application's pages, in the bridge's world and before the bridge. */
import type { PageHost } from '../../shared/page-host.ts';
import { silenceBrowser } from './browser-functions.ts';
import { showGuests } from './guest-views.ts';
import type { HostSettings, PageWish } from './messages.ts';
import { catchNewWindows } from './new-windows.ts';
import { unpack } from './packing.ts';
import { parcelsAt } from './parcels.ts';
import { ShellLine } from './shell-line.ts';
import { pressedShortcut } from './shortcut-name.ts';
import { keepPage } from './staying.ts';
import { offerTextMenu } from './text-menu.ts';
import { zoomWithWheel } from './wheel-zoom.ts';
import { replaceFrame } from './window-frame.ts';
import { Unopened, WorldLink } from './world-link.ts';

declare const shellSettings: HostSettings;
declare global {
  var pageHost: PageHost;
}

const { platform, bridgeArguments, parcelAddress, menuStyle, minimumSize, linkSecret } =
  shellSettings;
const line = new ShellLine(parcelAddress === undefined ? undefined : parcelsAt(parcelAddress));
const pass = (wish: PageWish) => {
  line.post(wish).catch(reportError);
};
const page = new WorldLink(linkSecret, 'bridge', wish => pass(wish as PageWish));
offerTextMenu(line, menuStyle);
catchNewWindows(url => pass({ kind: 'new-window', url }));
const pressed = (keys: string) => pass({ kind: 'keys', keys });
silenceBrowser(event => {
  // A page can make up events, but no keys.
  if (event.isTrusted) pressed(pressedShortcut(event, platform === 'darwin'));
});
zoomWithWheel(closer => pressed(closer ? 'Mod+=' : 'Mod+-'));
if (self === top) {
  showGuests(line, menuStyle);
  keepPage();
  if (minimumSize) {
    replaceFrame({
      minimum: minimumSize,
      maximized: line.maximized,
      place: () => line.place(),
      pointer: () => line.pointer(),
      moveTo: async bounds => {
        await line.place(bounds);
      },
      toggleMaximized: () => pass({ kind: 'toggle-maximized' }),
    });
  }
}

globalThis.pageHost = {
  platform,
  bridgeArguments,
  send: (channel, payload) => {
    line.post({ kind: 'send', channel, payload }).catch(reportError);
  },
  invoke: (channel, payload) => line.ask(channel, payload).then(unpack),
  relay: async (channel, payload) => new Unopened(await line.ask(channel, payload)),
  on: (channel, listener) => line.on(channel, listener),
  pathOf: file => line.pathOf(file),
  expose: (name, api) => {
    page.callFirst(name, api);
  },
};
