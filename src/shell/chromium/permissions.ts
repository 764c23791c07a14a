import type { PagePermission } from '../shell.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** The browser's own names for what a page may ask for. */
const BROWSER_PERMISSIONS: Readonly<Record<PagePermission, readonly string[]>> = {
  media: ['audioCapture', 'videoCapture'],
  'clipboard-sanitized-write': ['clipboardSanitizedWrite'],
};

/** What the browser would let the user choose, whatever is granted: screens and devices. */
const PICKERS = 'display-capture=(), usb=(), serial=(), hid=(), bluetooth=()';

/** For a document of ours. What is granted is the page's alone, not that of frames in it. */
export function permissionsPolicy(inFrame: boolean): string {
  return inFrame ? `${PICKERS}, camera=(), microphone=(), clipboard-write=()` : PICKERS;
}

/** Nobody is asked: what is not granted here is refused. */
export async function refuseAllPermissions(
  browser: ProtocolSession,
  browserContextId?: string,
): Promise<void> {
  await browser.send('Browser.grantPermissions', { permissions: [], browserContextId });
}

export async function grantPermissions(
  browser: ProtocolSession,
  origin: string,
  granted: readonly PagePermission[],
): Promise<void> {
  const permissions = granted.flatMap(name => BROWSER_PERMISSIONS[name]);
  await browser.send('Browser.grantPermissions', { origin, permissions });
}
