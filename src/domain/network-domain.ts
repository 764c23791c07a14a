const DOMAIN_MAX = 253;

/**
 * The form in which an allowlist keeps a domain, or nothing for a text that is none. A leading "*."
 * stays: it means the domain and all below it.
 */
export function networkDomain(text: string): string | null {
  const domain = text.trim().toLowerCase().replace(/\.$/, '');
  const host = domain.replace(/^\*\./, '');
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are among what is refused.
  if (host === '' || domain.length > DOMAIN_MAX || /[/?#\\@*%\s\u0000-\u001f\u007f]/.test(host)) {
    return null;
  }
  const address = host.split(':').length > 2 && !host.includes('[') ? `[${host}]` : host;
  return URL.parse(`http://${address}`)?.hostname ? domain : null;
}
