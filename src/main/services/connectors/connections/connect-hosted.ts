/** Connects a server that another application on this computer knows, as that one does. */
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { SSEClientTransport } from '@modelcontextprotocol/sdk/client/sse.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import type {
  HostedAddress,
  HostedServer,
} from '../../../../domain/connectors/connector-imports.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { Attempt } from './connector-connection.ts';
import { fetchOnlyFrom, fetchUntil } from './connector-fetch.ts';
import { HostedStdioTransport } from './hosted-command.ts';
import {
  type AnyTransport,
  HTTP_CONNECT_TIMEOUT_MS,
  IMPORTED_TOOLS_TIMEOUT_MS,
  keepConnected,
  open,
  STDIO_CONNECT_TIMEOUT_MS,
} from './reach-connector.ts';

/** Gives its tools. */
export async function connectHosted(
  { newClient, fetch }: { readonly newClient: () => Client; readonly fetch: FetchLike },
  attempt: Attempt,
  server: HostedServer,
): Promise<readonly Tool[]> {
  const { connection } = attempt;
  const isCommand = server.transport === 'stdio';
  const client = newClient();
  const transport = isCommand
    ? new HostedStdioTransport(server)
    : transportTo(server, fetchUntil(connection.abort.signal, fetch));
  connection.cancel = () => client.close();
  try {
    await open(client, transport, isCommand ? STDIO_CONNECT_TIMEOUT_MS : HTTP_CONNECT_TIMEOUT_MS);
    return await keepConnected(attempt, client, IMPORTED_TOOLS_TIMEOUT_MS);
  } catch (error) {
    await client.close().catch(() => {});
    // A client that never connected doesn't know what it would have to close.
    await transport.close().catch(() => {});
    const code = isCommand ? 'connector-command-failed' : 'connector-server-failed';
    throw new VerdalError(code, code, { cause: error });
  } finally {
    delete connection.cancel;
  }
}

function transportTo({ transport, url, headers }: HostedAddress, fetch: FetchLike): AnyTransport {
  const endpoint = new URL(url);
  const options = { requestInit: { headers }, fetch: fetchOnlyFrom(endpoint, fetch) };
  return transport === 'sse'
    ? new SSEClientTransport(endpoint, options)
    : new StreamableHTTPClientTransport(endpoint, options);
}
