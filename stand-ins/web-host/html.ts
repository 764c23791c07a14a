/** The host's own few pages, and what it adds to the application's. */
import { escapeMarkup } from '../../src/shared/plain-text.ts';
import type { RouterAddresses } from './router-sign-in.ts';

/**
 * The application names pages of its router by the address that its core uses. Browsers would warn of a
 * stand-in's certificate there.
 */
export function withRouterPages(html: string, { url, pages }: RouterAddresses, nonce: string) {
  const script = `open = (open => (address, ...rest) =>
    open(String(address).replace(${JSON.stringify(url)}, ${JSON.stringify(pages)}), ...rest))(open);`;
  return html.replace('<head>', `<head><script nonce="${nonce}">${script}</script>`);
}

export function htmlPage(title: string, body: string): string {
  return `<!doctype html><html><head><meta charset="utf-8"><title>${escapeMarkup(title)}</title><style>
body { font: 16px/1.5 system-ui; margin: 3rem auto; max-width: 32rem; white-space: pre-line }
h1 { font-size: 1.25rem } button { font: inherit; padding: .4rem 1rem }
</style></head><body>${body}</body></html>`;
}
