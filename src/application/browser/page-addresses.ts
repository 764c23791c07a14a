/** What the address of a page tells. */

const THIS_COMPUTER: ReadonlySet<string> = new Set(['localhost', '127.0.0.1', '::1']);

/** Whether only this computer has the page: another one would find its own there, or nothing. */
export function isLocalPageUrl(url: string): boolean {
  const address = URL.parse(url);
  if (!address) return false;
  const { protocol, hostname } = address;
  if (protocol === 'tarn-preview:' || protocol === 'tarn-file:') return true;
  const isWeb = protocol === 'http:' || protocol === 'https:';
  return isWeb && THIS_COMPUTER.has(hostname.replace(/^\[|\]$/g, '').toLowerCase());
}

export function isSamePage(one: string, other: string): boolean {
  return one === other || (URL.parse(one)?.href ?? one) === (URL.parse(other)?.href ?? other);
}

/** How a tab names a page that has no title. */
export function shortAddress(url: string): string {
  return url.replace(/^https?:\/\//i, '');
}
