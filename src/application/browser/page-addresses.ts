/** What the address of a page tells. */
import { isServerHere } from '../../shared/loopback.ts';

/** Whether only this computer has the page: another one would find its own there, or nothing. */
export function isLocalPageUrl(url: string): boolean {
  return /^tarn-(?:preview|file):/i.test(url) || isServerHere(url);
}

export function isSamePage(one: string, other: string): boolean {
  return one === other || (URL.parse(one)?.href ?? one) === (URL.parse(other)?.href ?? other);
}

/** How a tab names a page that has no title. */
export function shortAddress(url: string): string {
  return url.replace(/^https?:\/\//i, '');
}
