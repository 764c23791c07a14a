/** The only way out of an environment whose network is enforced. */
import type { EgressDecision, EgressPolicy } from './egress-policy.ts';

export interface EgressLogEntry {
  /** Milliseconds since the epoch. */
  readonly at: number;
  /** Its first characters only. */
  readonly token: string;
  readonly method: 'CONNECT' | 'HTTP';
  readonly host: string;
  readonly port: number;
  readonly decision: EgressDecision;
}

export interface EgressProxyOptions {
  readonly host?: string;
  readonly port?: number;
  /** Asked at every test; null for a token that isn't registered. */
  readonly policyFor: (token: string) => EgressPolicy | null;
  readonly onLog?: (entry: EgressLogEntry) => void;
  readonly resolve?: (host: string) => Promise<readonly string[]>;
  readonly connectTimeoutMs?: number;
  readonly dnsTimeoutMs?: number;
  readonly tunnelIdleTimeoutMs?: number;
  readonly tunnelOverallTimeoutMs?: number;
  /** Connections of one token, and its outstanding look-ups of names. */
  readonly tunnelMaxPerToken?: number;
  /** The port really dialled; the policy sees the one that was asked for. */
  readonly upstreamPort?: (host: string, port: number) => number | undefined;
}

export interface EgressProxyHandle {
  readonly host: string;
  readonly port: number;
  /** Cuts what the token's policy no longer allows; call it after every change of a policy. */
  revalidate(token: string): void;
  close(): Promise<void>;
}

export async function startEgressProxy(_options: EgressProxyOptions): Promise<EgressProxyHandle> {
  throw new Error('egress proxy: not available yet');
}
