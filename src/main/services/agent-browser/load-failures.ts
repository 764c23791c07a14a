/** Tells an agent in words why a page did not load, and what to do about it. */
import { isServerHere } from '../../../shared/loopback.ts';
import { isRecord, messageOf } from '../../../shared/unknown-values.ts';

/** Another navigation took the place of this one, or it became a download. */
export const LOAD_ABORTED = -3;

/** A server that is only just starting answers so: connections closed, reset, refused or empty. */
const TRANSIENT_ERRORS: readonly number[] = [-100, -101, -102, -324];

/** The browser's numbers, with their names and what they mean. */
const NET_ERRORS = new Map<number, readonly [name: string, meaning: string]>([
  [-2, ['ERR_FAILED', 'the load failed']],
  [-3, ['ERR_ABORTED', 'the load was cancelled (another navigation or a download)']],
  [-7, ['ERR_TIMED_OUT', 'the load timed out']],
  [-10, ['ERR_ACCESS_DENIED', 'the task’s network rules refuse this address']],
  [-20, ['ERR_BLOCKED_BY_CLIENT', 'the task’s network rules refuse this address']],
  [-100, ['ERR_CONNECTION_CLOSED', 'the server closed the connection']],
  [-101, ['ERR_CONNECTION_RESET', 'the server reset the connection']],
  [
    -102,
    [
      'ERR_CONNECTION_REFUSED',
      'nothing listens on that port (the server is not running or not ready yet)',
    ],
  ],
  [-104, ['ERR_CONNECTION_FAILED', 'the task’s network proxy could not reach the server']],
  [-105, ['ERR_NAME_NOT_RESOLVED', 'the host name does not resolve']],
  [-106, ['ERR_INTERNET_DISCONNECTED', 'there is no network']],
  [-109, ['ERR_ADDRESS_UNREACHABLE', 'the address is unreachable']],
  [-111, ['ERR_TUNNEL_CONNECTION_FAILED', 'the task’s network proxy refused the connection']],
  [-118, ['ERR_CONNECTION_TIMED_OUT', 'the connection timed out']],
  [-130, ['ERR_PROXY_CONNECTION_FAILED', 'the task’s network proxy refused the connection']],
  [-137, ['ERR_NAME_RESOLUTION_FAILED', 'the host name could not be resolved']],
  [-200, ['ERR_CERT_COMMON_NAME_INVALID', 'the certificate does not match the site']],
  [-202, ['ERR_CERT_AUTHORITY_INVALID', 'the certificate is not trusted']],
  [-310, ['ERR_TOO_MANY_REDIRECTS', 'the page redirects in a loop']],
  [-312, ['ERR_UNSAFE_PORT', 'browsers refuse this port; use another one']],
  [-324, ['ERR_EMPTY_RESPONSE', 'the server sent nothing back']],
]);

const UNKNOWN_ERROR = ['net error', 'the load failed'] as const;

/** The browser's number in a failure; nothing in one that has another cause. */
export function loadErrorCode(error: unknown): number | undefined {
  if (isRecord(error) && typeof error.errno === 'number') return error.errno;
  const [, code] = /\((-\d+)\)/.exec(messageOf(error)) ?? [];
  return code === undefined ? undefined : Number(code);
}

export function isTransientLoadError(code: number | undefined): boolean {
  return code !== undefined && TRANSIENT_ERRORS.includes(code);
}

export function loadFailureText(code: number, url: string): string {
  const [name, meaning] = NET_ERRORS.get(code) ?? UNKNOWN_ERROR;
  const advice = isServerHere(url)
    ? 'Try again; if it keeps failing, read the server’s log (host_server_logs) or restart it with host_server_start.'
    : 'Try again later or check the address.';
  return `The page did not load: ${name} (${code}), ${meaning}. ${advice}`;
}
