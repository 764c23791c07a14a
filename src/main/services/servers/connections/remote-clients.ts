import type { OpencodeClient } from '@opencode-ai/sdk/client';
import type { OpencodeClient as OpencodeClientV2 } from '@opencode-ai/sdk/v2/client';
import type { RemoteTransport } from '../transport/remote-transport.ts';

/** The engine of a server as one of its directories sees it. */
export interface RemoteClients {
  readonly sdk: OpencodeClient;
  readonly v2: OpencodeClientV2;
  readonly fetch: RemoteTransport;
  readonly baseUrl: string;
  /** For those who open sockets of their own, as the next ones. */
  readonly authorization: string;
  readonly caPem?: string;
  readonly generation?: number;
}
