/** What the page finds around it when it loads: the application's bridge, or only a browser. */
import {
  type Capabilities,
  clientPlatformOf,
  desktopCapabilities,
  webCapabilities,
} from '../src/application/ports/capabilities.ts';
import { isWebUrlText } from '../src/application/ports/external-links.ts';
import { INERT_WINDOW } from '../src/application/ports/window-api.ts';
import type { TarnApi } from '../src/shared/ports-api.ts';

declare global {
  var tarn: TarnApi | undefined;
}

/** A browser has no ports and nobody to report errors to. */
export type HostBridge = Omit<TarnApi, 'errors'> & Partial<Pick<TarnApi, 'errors'>>;

/** The window's road to the main process; nothing when the page runs in an ordinary browser. */
export function desktopBridge(): TarnApi | undefined {
  return globalThis.tarn;
}

export function hostBridge(): HostBridge {
  return (
    desktopBridge() ?? {
      platform: clientPlatformOf(navigator.platform),
      version: '0.1.0-browser',
      window: INERT_WINDOW,
      shell: { openExternal: async url => openInNewTab(url) },
    }
  );
}

export function startupCapabilities(): Capabilities {
  const platform = clientPlatformOf(navigator.platform);
  const isWebClient = !desktopBridge() && new URLSearchParams(location.search).has('web');
  return isWebClient ? webCapabilities(platform) : desktopCapabilities(platform);
}

/** Answers whether the address was one to open. */
export function openInNewTab(url: string): boolean {
  if (!isWebUrlText(url)) return false;
  window.open(url, '_blank', 'noopener');
  return true;
}
