import type { NetworkMode } from '../../../domain/task-settings.ts';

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
