import type { PagePermission } from '../shell.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** The browser's own names for what a page may ask for. */
const BROWSER_PERMISSIONS: Readonly<Record<PagePermission, readonly string[]>> = {
  media: ['audioCapture', 'videoCapture'],
  'clipboard-sanitized-write': ['clipboardSanitizedWrite'],
};

/** For the documents of frames: what is granted is the page's alone. */
export const NO_PERMISSIONS_POLICY = 'camera=(), microphone=(), clipboard-write=()';

/** Nobody is asked: what is not granted here is refused. */
export async function refuseAllPermissions(browser: ProtocolSession): Promise<void> {
  await browser.send('Browser.grantPermissions', { permissions: [] });
}

export async function grantPermissions(
  browser: ProtocolSession,
  origin: string,
  granted: readonly PagePermission[],
): Promise<void> {
  const permissions = granted.flatMap(name => BROWSER_PERMISSIONS[name]);
  await browser.send('Browser.grantPermissions', { origin, permissions });
}
