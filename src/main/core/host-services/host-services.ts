/**
 * What the environments of agents need of this computer: the relay to the router, the proxy to the
 * network and the bridge to the application's tools. They start when the first environment needs
 * them.
 */
import type { TaskSettings } from '../../../domain/task-settings.ts';
import type { ServiceRoute } from '../../services/sandbox/sandbox-driver.ts';
import type { CloseStep } from '../shutdown.ts';
import type { BinaryCheck } from './binary-check.ts';

/** Nobody but this computer reaches them. */
export const LOOPBACK = '127.0.0.1';

export interface HostServices extends BinaryCheck {
  /** Fails with the first that did not start, once all have settled; those that run stay. */
  ensureServices(settings: TaskSettings): Promise<void>;
  /** Null, like the two below, while it does not run. */
  relay(): RelayEndpoint | null;
  egress(): EgressEndpoint | null;
  hostBridge(): BridgeEndpoint | null;
  /** The domains that every task may reach are others now: live environments follow at once. */
  repolicy(): void;
  /** The order in which to close them. */
  closers(): readonly CloseStep[];
}

export interface RelayEndpoint extends ServiceRoute {
  /** A token for one environment, which its engine sends behind the prefix of sandbox keys. */
  issue(): string;
  revoke(token: string): void;
}

export interface EgressEndpoint extends ServiceRoute {
  /** Lets out what the task's settings allow, for whoever presents the token. */
  register(token: string, settings: TaskSettings): void;
  /** Cuts what is still open with the token. */
  unregister(token: string): void;
}

export interface BridgeEndpoint extends ServiceRoute {
  /** Without a path. */
  readonly url: string;
  issueSessionToken(sessionKey: string): string;
  revokeSessionToken(sessionKey: string): void;
}
