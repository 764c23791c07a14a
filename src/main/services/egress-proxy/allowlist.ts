import { normalizeHost } from './host-name.ts';

const PARSED_ALLOWLISTS_MAX = 64;
const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//;

interface AllowlistEntry {
  readonly host: string;
  /** Stands for every name below the host, and not for the host itself. */
  readonly wildcard: boolean;
}

/** Every request asks, and the lists hardly ever change. */
const parsed = new Map<string, readonly AllowlistEntry[]>();

export function matchesAllowlist(host: string, allowlist: readonly string[]): boolean {
  const target = normalizeHost(host);
  return (
    target !== '' &&
    parsedAllowlist(allowlist).some(entry =>
      entry.wildcard
        ? target.endsWith(`.${entry.host}`) && target.length > entry.host.length + 1
        : target === entry.host,
    )
  );
}

function parsedAllowlist(allowlist: readonly string[]): readonly AllowlistEntry[] {
  const key = JSON.stringify(allowlist);
  const known = parsed.get(key);
  if (known) return known;
  const entries = allowlist.map(parseAllowlistEntry).filter(entry => entry !== null);
  if (parsed.size >= PARSED_ALLOWLISTS_MAX) parsed.clear();
  parsed.set(key, entries);
  return entries;
}

/** People paste addresses: scheme, path and port say nothing here. */
function parseAllowlistEntry(text: string): AllowlistEntry | null {
  const [authority = ''] = text.trim().toLowerCase().replace(SCHEME, '').split('/');
  const name = authority.replace(/^\*?\./, '');
  const host = normalizeHost(name.replace(/^([^:]*|\[.*\]):\d{1,5}$/, '$1'));
  return host === '' || host === '*' ? null : { host, wildcard: name !== authority };
}
