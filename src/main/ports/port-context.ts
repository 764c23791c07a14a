import type { Services } from '../core/create-services.ts';
import type { OnDemand } from '../core/on-demand.ts';
import type { RemoteControlService } from '../services/computers/service.ts';

/** What the port families are given: every service that a page can reach. */
export interface PortContext extends Services {
  readonly remoteControl: Pick<OnDemand<RemoteControlService>, 'load'>;
}

export type PortHandler = (...args: never[]) => Promise<unknown>;

/** Builds the handlers of one family, each under its full name: "update.state". */
export type PortFamily = (context: PortContext) => Readonly<Record<string, PortHandler>>;
