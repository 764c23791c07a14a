/** Puts the host of a page in the place of a desktop window's bridge. */
import type { HostRequest } from '../../src/shared/web-host/web-host-protocol.ts';
import { enterWebMode, openInNewTab } from '../desktop-bridge.ts';
import { showBrowserNotification } from './browser-notifications.ts';
import { type ConsentDeps, webConsent } from './web-consent.ts';
import type { WebHostClient } from './web-host-client.ts';

/** What the page says of its version before the host has. */
const UNKNOWN_VERSION = '0.0.0-web';

let host: WebHostClient | undefined;

export function installWebBridge(client: WebHostClient): void {
  host = client;
  enterWebMode(client, () => client.version() ?? UNKNOWN_VERSION);
  const tell = () =>
    client.setVisible(document.visibilityState === 'visible' && document.hasFocus());
  document.addEventListener('visibilitychange', tell);
  addEventListener('focus', tell);
  addEventListener('blur', tell);
  tell();
}

/** Where this page loads a file that the application names. */
export function hostFileUrl(url: string): string {
  return host?.fileUrl(url) ?? url;
}

/** Whether the file comes from the page's host, under an address that nothing in it may learn. */
export function isHosted(url: string): boolean {
  return hostFileUrl(url) !== url;
}

export function handleHostRequest(
  client: WebHostClient,
  request: HostRequest,
  consent?: ConsentDeps,
): void {
  switch (request.kind) {
    case 'download':
      download(client.downloadUrl(request.id), request.name);
      break;
    case 'consent':
      if (consent) void webConsent.open(consent, request.id, request.message);
      break;
    case 'consentClosed':
      webConsent.closeById(request.id);
      break;
    case 'open':
      openInNewTab(request.url);
      break;
    default:
      showBrowserNotification(client, request).catch(error =>
        console.warn('Browser notification failed', error),
      );
  }
}

function download(url: string | null, name: string): void {
  if (url === null) return;
  const link = document.createElement('a');
  link.href = url;
  link.download = name;
  link.rel = 'noopener';
  document.body.append(link);
  link.click();
  link.remove();
}
