import type { OpencodeClient } from '@opencode-ai/sdk/client';
import type { OpencodeClient as OpencodeClientV2 } from '@opencode-ai/sdk/v2/client';
import type { RemoteTransport } from '../transport/remote-transport.ts';

/** The engine of a server as one of its directories sees it. */
export interface RemoteClients {
  /** Without its streams: they would ask the server past `fetch`. Those of `v2` don't. */
  readonly sdk: Omit<OpencodeClient, 'event' | 'global'>;
  readonly v2: OpencodeClientV2;
  readonly fetch: RemoteTransport;
  readonly baseUrl: string;
  /** For those who open sockets of their own, as the next ones. */
  readonly authorization: string;
  readonly caPem?: string;
  readonly generation?: number;
  /** While developing: the port of this computer that stands in for the server. */
  readonly loopbackPort?: number;
}
