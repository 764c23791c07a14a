/** What an environment may reach, decided by names and addresses alone. */
import type { NetworkMode } from '../../../domain/tasks/task-settings.ts';
import { isIntegerWithin } from '../../../shared/unknown-values.ts';
import { matchesAllowlist } from './allowlist.ts';
import { isIPLiteral, isLocalTrustName, isPrivateHostname, normalizeHost } from './host-name.ts';
import { isInOwnNetwork } from './own-network.ts';
import { isPrivateAddress } from './private-address.ts';

const PUBLIC_PORTS: ReadonlySet<number> = new Set([80, 443]);
const PORT_MAX = 65_535;

/** What one environment may reach. */
export interface EgressPolicy {
  readonly mode: NetworkMode;
  readonly allowlist: readonly string[];
  /** A name or address, with a port when the router has one of its own. */
  readonly routerHost: string;
}

export type EgressDecision =
  | { readonly allowed: true; readonly reason: 'router' | 'allowlist' | 'full' }
  | {
      readonly allowed: false;
      readonly reason:
        | 'blocked-mode'
        | 'not-in-allowlist'
        | 'private-address'
        | 'bad-port'
        | 'sni-mismatch'
        | 'tunnel-limit';
    };

const ROUTER = { allowed: true, reason: 'router' } as const;
const LISTED = { allowed: true, reason: 'allowlist' } as const;
const PUBLIC = { allowed: true, reason: 'full' } as const;
const BLOCKED_MODE = { allowed: false, reason: 'blocked-mode' } as const;
const NOT_LISTED = { allowed: false, reason: 'not-in-allowlist' } as const;
export const PRIVATE_ADDRESS = { allowed: false, reason: 'private-address' } as const;
const BAD_PORT = { allowed: false, reason: 'bad-port' } as const;
export const SNI_MISMATCH = { allowed: false, reason: 'sni-mismatch' } as const;
export const TUNNEL_LIMIT = { allowed: false, reason: 'tunnel-limit' } as const;

interface RouterHost {
  readonly host: string;
  readonly ports: ReadonlySet<number>;
}

export function decide(policy: EgressPolicy, host: string, port: number): EgressDecision {
  const target = normalizeHost(host);
  if (!isValidPort(port)) return BAD_PORT;
  const router = parseRouterHost(policy.routerHost);
  if (router?.host === target) return router.ports.has(port) ? ROUTER : BAD_PORT;
  switch (policy.mode) {
    case 'off':
    case 'router-only':
      return BLOCKED_MODE;
    case 'allowlist':
      if (!matchesAllowlist(target, policy.allowlist)) return NOT_LISTED;
      return isPublicPort(port) ? LISTED : BAD_PORT;
    case 'full':
      if (isPrivateHostname(target) || (isIPLiteral(target) && isLocalAddress(target))) {
        return PRIVATE_ADDRESS;
      }
      return isPublicPort(port) ? PUBLIC : BAD_PORT;
    default:
      throw new Error(`unknown egress mode: ${policy.mode satisfies never}`);
  }
}

/**
 * Whether a name that was allowed leads into the local network all the same. One private address
 * refuses the whole name: the next look-up might give that one first.
 */
export function reachesPrivate(
  { reason }: EgressDecision,
  host: string,
  addresses: readonly string[],
): boolean {
  if (isIPLiteral(host)) return false;
  const meantToBePublic = reason === 'full' || (reason === 'allowlist' && !isLocalTrustName(host));
  return meantToBePublic && addresses.some(isLocalAddress);
}

function isLocalAddress(address: string): boolean {
  return isPrivateAddress(address) || isInOwnNetwork(address);
}

/** A text that is no host grants nothing. */
function parseRouterHost(text: string): RouterHost | null {
  const address = text.trim();
  if (address === '') return null;
  const url = URL.parse(/^[a-z][a-z0-9+.-]*:\/\//i.test(address) ? address : `http://${address}`);
  const host = normalizeHost(url?.hostname ?? '');
  if (!url || host === '') return null;
  return { host, ports: url.port ? new Set([...PUBLIC_PORTS, Number(url.port)]) : PUBLIC_PORTS };
}

export function isValidPort(port: number): boolean {
  return isIntegerWithin(port, 1, PORT_MAX);
}

function isPublicPort(port: number): boolean {
  return PUBLIC_PORTS.has(port);
}
