/** What the page finds around it when it loads: the application's bridge, or only a browser. */
import {
  type Capabilities,
  clientPlatformOf,
  desktopCapabilities,
  webCapabilities,
} from '../src/application/ports/capabilities.ts';
import { isWebUrlText } from '../src/application/ports/external-links.ts';
import { INERT_WINDOW } from '../src/application/ports/window-api.ts';
import type { PortsApi, TarnApi } from '../src/shared/ports-api.ts';

declare global {
  var tarn: TarnApi | undefined;
}

/** A browser has no ports and nobody to report errors to. */
export type HostBridge = Omit<TarnApi, 'errors'> & Partial<Pick<TarnApi, 'errors'>>;

/** In the place of the window's bridge, once a host serves the page. */
let webBridge: HostBridge | undefined;

/** The window's road to the main process; nothing when the page runs in an ordinary browser. */
function desktopBridge(): TarnApi | undefined {
  return globalThis.tarn;
}

export function hostBridge(): HostBridge {
  return (
    webBridge ??
    desktopBridge() ?? {
      platform: clientPlatformOf(navigator.platform),
      version: '0.1.0-browser',
      ...BROWSER,
    }
  );
}

/** From here on the page is the client of that host: there is no way back. */
export function enterWebMode(ports: PortsApi, version: () => string): void {
  webBridge = {
    platform: 'linux',
    get version() {
      return version();
    },
    ...BROWSER,
    ports,
  };
}

export function startupCapabilities(): Capabilities {
  const platform = clientPlatformOf(navigator.platform);
  const isWebClient =
    webBridge !== undefined ||
    (!desktopBridge() && new URLSearchParams(location.search).has('web'));
  return isWebClient ? webCapabilities(platform) : desktopCapabilities(platform);
}

/** Answers whether the address was one to open. */
export function openInNewTab(url: string): boolean {
  if (!isWebUrlText(url)) return false;
  window.open(url, '_blank', 'noopener');
  return true;
}

const BROWSER: Pick<HostBridge, 'window' | 'shell'> = {
  window: INERT_WINDOW,
  shell: { openExternal: async url => openInNewTab(url) },
};
