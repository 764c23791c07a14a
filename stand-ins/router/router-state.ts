import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';
import type { AccountServers } from './account-servers.ts';
import type { Accounts } from './accounts.ts';
import type { Cloud } from './cloud.ts';
import type { AccountDevices } from './computers/account-devices.ts';
import type { DeviceRelay } from './computers/device-relay.ts';
import type { DeviceSignIns } from './device-sign-in.ts';
import type { ModelRecord } from './models.ts';
import type { ModelServer } from './pass-on.ts';
import type { Json } from './protocols/protocol.ts';
import type { ModelAnswer, ModelRequest } from './script.ts';
import type { Troubles } from './troubles.ts';
import type { Workspaces } from './workspaces.ts';

export interface ReceivedRequest {
  readonly method: string;
  /** With the query. */
  readonly path: string;
  readonly headers: IncomingHttpHeaders;
  readonly body: string;
}

export interface RouterState {
  readonly accounts: Accounts;
  readonly servers: AccountServers;
  readonly workspaces: Workspaces;
  readonly cloud: Cloud;
  readonly devices: AccountDevices;
  readonly relay: DeviceRelay;
  readonly signIns: DeviceSignIns;
  readonly troubles: Troubles;
  offer: () => Promise<readonly ModelRecord[]>;
  /** Where completions really come from, when that is wished. */
  readonly modelServer: ModelServer | null;
  /** What was charged for each answer, by its id. */
  readonly generations: Map<string, Json>;
  /** Milliseconds between two words. */
  readonly pace: number;
  play: (request: ModelRequest) => Promise<ModelAnswer>;
  readonly onRequest: (request: ReceivedRequest) => void;
}

export interface Exchange {
  readonly state: RouterState;
  readonly url: URL;
  readonly request: IncomingMessage;
  readonly body: Buffer<ArrayBuffer>;
  readonly response: ServerResponse;
}
