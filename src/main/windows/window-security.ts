/** What keeps the application's windows on its own page, and others away from its channels. */
import { pathToFileURL } from 'node:url';
import type { MessageSender, OsFamily, PagePermission, WindowOptions } from '../../shell/shell.ts';

/** The page that every window shows. */
export interface AppEntry {
  /** The address of a development server that serves the page, in place of the file. */
  readonly devUrl: string | null;
  readonly file: string;
}

/** All that the application's own page may be allowed; everything else is refused. */
export const ASKABLE_PERMISSIONS: readonly PagePermission[] = [
  'media',
  'clipboard-sanitized-write',
];

const EXTERNAL_URL_MAX = 2048;

/** Only such addresses are handed to the system's browser. */
export function isExternalUrl(url: unknown): url is string {
  return typeof url === 'string' && url.length <= EXTERNAL_URL_MAX && /^https?:\/\/\S+$/i.test(url);
}

/** Whether an address is the application's page, whatever its query and fragment. */
export function isAppDocument(address: string, entry: AppEntry, os: OsFamily): boolean {
  const url = URL.parse(address);
  if (!url) return false;
  if (entry.devUrl !== null) {
    const isPage = url.pathname === '/' || url.pathname === '/index.html';
    return isPage && url.origin === new URL(entry.devUrl).origin;
  }
  const page = pathToFileURL(entry.file);
  const path = comparedPath(url, os);
  return (
    url.protocol === 'file:' &&
    url.host === page.host &&
    path !== undefined &&
    path === comparedPath(page, os)
  );
}

/** The path as the system compares paths; nothing when its escapes make no text. */
function comparedPath(url: URL, os: OsFamily): string | undefined {
  try {
    const path = decodeURIComponent(url.pathname);
    return os === 'linux' ? path : path.toLowerCase();
  } catch {
    return undefined;
  }
}

/** True only for the application's page itself: never for a frame inside it or another page. */
export function isTrustedSender(sender: MessageSender, entry: AppEntry, os: OsFamily): boolean {
  return !sender.window.closed && sender.mainFrame && isAppDocument(sender.url, entry, os);
}

/** Keeps a window on the application's page; links to the web open in the system's browser. */
export function guardAppWindow(
  entry: AppEntry,
  os: OsFamily,
  openExternal: (url: string) => void,
): Pick<WindowOptions, 'mayNavigate' | 'onNewWindow'> {
  const openOutside = (url: string): void => {
    if (isExternalUrl(url)) openExternal(url);
  };
  return {
    mayNavigate(url, mainFrame) {
      if (!mainFrame) return !/^(file|chrome|devtools|view-source):/i.test(url);
      if (isAppDocument(url, entry, os)) return true;
      openOutside(url);
      return false;
    },
    onNewWindow: openOutside,
  };
}
