/** Where a request wants to go, as its first line says. */
import { isIPv6 } from 'node:net';
import { isValidPort } from './egress-policy.ts';
import { normalizeHost } from './host-name.ts';

const HTTP_PORT = 80;
const HTTPS_PORT = 443;

export interface ProxyTarget {
  readonly host: string;
  readonly port: number;
}

/** The target of a tunnel. An IPv6 address has to stand in brackets. */
export function parseAuthority(authority: string): ProxyTarget | null {
  const parts = /^(?:\[([^[\]]+)\]|([^:/\s[\]]+))(?::(\d{1,5}))?$/.exec(authority);
  const [, address, name = '', port = HTTPS_PORT] = parts ?? [];
  const host = address === undefined ? normalizeHost(name) : address.toLowerCase();
  const isHost = address === undefined ? host !== '' : isIPv6(host);
  return isHost && isValidPort(Number(port)) ? { host, port: Number(port) } : null;
}

/** The target of a plain request, which names the whole address. */
export function parseAbsoluteUrl(address: string): URL | null {
  const url = /^http:\/\//i.test(address) ? URL.parse(address) : null;
  return url?.hostname ? url : null;
}

export function targetOf({ hostname, port }: URL): ProxyTarget {
  return { host: normalizeHost(hostname), port: Number(port || HTTP_PORT) };
}
