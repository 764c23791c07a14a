const DOMAIN_MAX = 253;

/**
 * The form in which an allowlist keeps a domain, or nothing for a text that is none. A leading "*."
 * stays: it means all names below the domain, and not the domain itself.
 */
export function networkDomain(text: string): string | null {
  const domain = text.trim().toLowerCase().replace(/\.$/, '');
  const host = domain.replace(/^\*\./, '');
  if (host === '' || text.length > DOMAIN_MAX || /[/?#\\@*%\s\p{Cc}]/u.test(host)) return null;
  const address = host.split(':').length > 2 && !host.startsWith('[') ? `[${host}]` : host;
  return URL.parse(`http://${address}`)?.hostname ? domain : null;
}
