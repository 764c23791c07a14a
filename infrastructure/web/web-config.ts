/** What the host of a page in a browser tells of itself, in a file beside the page. */
import { isRecord } from '../../src/shared/unknown-values.ts';

const BOOT_SCOPE = /^[\w-]{43}$/;

/** Each path leads to the host that served the page. */
export interface WebConfig {
  /** Gives out the addresses of sockets. */
  readonly socket: string;
  readonly signIn: string;
  readonly logout: string;
  readonly consent: string | null;
  /** Whose screens the browser may remember. */
  readonly bootScope?: string;
  /** The list of installers of the desktop application. */
  readonly downloads?: string;
}

/** Null where no host serves the page. */
export async function loadWebConfig(
  fetchFile: typeof fetch,
  pageUrl: string,
): Promise<WebConfig | null> {
  const answer = await readConfig(fetchFile, pageUrl).catch(() => null);
  if (!isRecord(answer)) return null;
  const socket = sameOriginPath(answer.socket, pageUrl);
  if (socket === null) return null;
  const { bootScope } = answer;
  const downloads = sameOriginPath(answer.downloads, pageUrl);
  return {
    socket,
    signIn: sameOriginPath(answer.signIn, pageUrl) ?? '/auth/login',
    logout: sameOriginPath(answer.logout, pageUrl) ?? '/auth/logout',
    consent: sameOriginPath(answer.consent, pageUrl),
    ...(typeof bootScope === 'string' && BOOT_SCOPE.test(bootScope) && { bootScope }),
    ...(downloads !== null && { downloads }),
  };
}

async function readConfig(fetchFile: typeof fetch, pageUrl: string): Promise<unknown> {
  const response = await fetchFile(new URL('web-config.json', pageUrl), { cache: 'no-store' });
  return response.ok ? response.json() : null;
}

/** `//elsewhere/page` begins with a slash as well, and leaves the host. */
function sameOriginPath(value: unknown, pageUrl: string): string | null {
  if (typeof value !== 'string' || !value.startsWith('/')) return null;
  return URL.parse(value, pageUrl)?.origin === new URL(pageUrl).origin ? value : null;
}
