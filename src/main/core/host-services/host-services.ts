/**
 * What the environments of agents need of this computer: the relay to the router, the proxy to the
 * network and the bridge to the application's tools. They start when the first environment needs
 * them.
 */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type {
  BridgeEndpoint,
  EgressEndpoint,
  RelayEndpoint,
} from '../../services/sandbox/host-endpoints.ts';
import type { CloseStep } from '../shutdown.ts';
import type { LoadTools } from './agent-tools.ts';
import type { BinaryCheck } from './binary-check.ts';

/** Nobody but this computer reaches them. */
export const LOOPBACK = '127.0.0.1';

export interface HostServices extends BinaryCheck {
  /** Gives agents more tools. Only while the services are built: later nobody would load them. */
  addTools(load: LoadTools): void;
  /** Fails with the first that did not start, once all have settled; those that run stay. */
  ensureServices(settings: TaskSettings): Promise<void>;
  /** Null, like the two below, while it does not run. */
  relay(): RelayEndpoint | null;
  egress(): EgressEndpoint | null;
  hostBridge(): BridgeEndpoint | null;
  /** Lets the desktop go when the chat that holds it stops working. */
  onAgentEvent(event: AgentEvent): void;
  /** The router, or the domains that every task may reach, changed: live environments follow at once. */
  repolicy(): void;
  /** The order in which to close them. */
  closers(): readonly CloseStep[];
}
