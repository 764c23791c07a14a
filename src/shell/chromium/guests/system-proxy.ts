/** The proxy that the user's system names for an address. */
import type { Road } from './road.ts';

export function systemRoad(address: URL, env: NodeJS.ProcessEnv = process.env): Road {
  const named = (name: string) => env[name] ?? env[name.toUpperCase()];
  const secure = address.protocol === 'https:' || address.protocol === 'wss:';
  const proxy = named(secure ? 'https_proxy' : 'http_proxy') ?? named('all_proxy');
  if (!proxy || isSpared(address, named('no_proxy') ?? '')) return 'direct';
  const server = URL.parse(proxy.includes('://') ? proxy : `http://${proxy}`);
  if (server?.protocol !== 'http:') return 'direct';
  return {
    host: server.hostname,
    port: Number(server.port || 80),
    user: decodeURIComponent(server.username),
    password: decodeURIComponent(server.password),
  };
}

/** This computer is always reached without a proxy, as browsers do. */
function isSpared({ hostname, port }: URL, spared: string): boolean {
  if (/^(localhost|.*\.localhost|127\..*|\[::1\])$/.test(hostname)) return true;
  return spared.split(',').some(entry => {
    const [, name = '', wantedPort] = /^\*?\.?(.*?)(?::(\d+))?$/.exec(entry.trim()) ?? [];
    if (entry.trim() === '*') return true;
    if (name === '' || (wantedPort && wantedPort !== port)) return false;
    return `.${hostname}`.endsWith(`.${name.toLowerCase()}`);
  });
}
