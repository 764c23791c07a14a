/** The tool server that answers one request of an engine with what a connector says. */
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import {
  CallToolRequestSchema,
  CallToolResultSchema,
  ListToolsRequestSchema,
  type Tool,
} from '@modelcontextprotocol/sdk/types.js';
import { codeOf } from '../../../../shared/node/file-errors.ts';
import { maskedValues } from '../../log/masked-values.ts';
import { CATALOG_TOOLS_TIMEOUT_MS } from '../connections/reach-connector.ts';
import type { Approval, CallerFolder, ToolCall } from '../connector-options.ts';

const CALL_TOOL_TIMEOUT_MS = 2 * 60_000;
const RESET_SOCKET_CODES: readonly unknown[] = ['ECONNRESET', 'EPIPE', 'UND_ERR_SOCKET'];

const DENIED = {
  content: [{ type: 'text' as const, text: 'Connector action denied' }],
  isError: true,
};

/** One connector, as far as the engine that asks may use it. */
export interface GatewayConnector {
  readonly id: string;
  readonly version: string;
  /** Asked again after every wait. */
  readonly isAllowed: () => boolean;
  /** The connection, made if there is none, or only the one that has ended. */
  readonly reach: (signal: AbortSignal, folder: CallerFolder, ended?: Client) => Promise<Client>;
  /** The tools of a connector that starts only for a call; null when it has to be asked. */
  readonly offered: () => Promise<readonly Tool[] | null>;
  /** The connection as it is now. */
  readonly current: () => Client | undefined;
  readonly approve: (
    call: ToolCall,
    folder: CallerFolder,
    signal: AbortSignal,
  ) => Promise<Approval>;
}

export function gatewayServer(
  connector: GatewayConnector,
  /** Where the agents work that made the request. */
  folder: CallerFolder,
): Server {
  const { id, version, isAllowed, reach, current, approve } = connector;
  const server = new Server({ name: `tarn-${id}`, version }, { capabilities: { tools: {} } });

  const upstream = async (signal: AbortSignal, ended?: Client) => {
    assertAllowed();
    const client = await reach(signal, folder, ended);
    assertAllowed();
    return client;
  };
  const assertAllowed = () => {
    if (!isAllowed()) throw new Error('Connector is disabled');
  };

  server.setRequestHandler(ListToolsRequestSchema, async ({ params }, { signal }) => {
    try {
      const offered = await connector.offered();
      if (offered) return maskedValues({ tools: [...offered] });
      const client = await upstream(signal);
      const list = (from: Client) =>
        from.listTools(params, { signal, timeout: CATALOG_TOOLS_TIMEOUT_MS });
      const tools = await list(client).catch(async error => {
        if (wasSessionEnded(error)) return list(await upstream(signal, client));
        const mayRepeat = wasSocketReset(error) && !signal.aborted && isAllowed();
        if (mayRepeat && current() === client) return list(client);
        throw error;
      });
      return maskedValues(tools);
    } catch (error) {
      throw new Error('Connector is unavailable. Reconnect it in Settings.', { cause: error });
    }
  });

  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }) => {
    const call = { tool: params.name, args: params.arguments };
    const { decision } = await approve(call, folder, signal);
    if (decision !== 'allow' || signal.aborted || !isAllowed()) return DENIED;
    const client = await upstream(signal);
    if (signal.aborted) throw new Error('Connector is disabled');
    const send = (to: Client) =>
      to.request({ method: 'tools/call', params }, CallToolResultSchema, {
        signal,
        timeout: CALL_TOOL_TIMEOUT_MS,
      });
    try {
      const result = await send(client).catch(async error => {
        // Otherwise never repeated: the connector may have done what it doesn't answer for.
        if (!wasSessionEnded(error)) throw error;
        return send(await upstream(signal, client));
      });
      return maskedValues(result);
    } catch (error) {
      throw new Error('Connector request failed. Reconnect it in Settings.', { cause: error });
    }
  });
  return server;
}

/** Services forget their sessions after a while. They do nothing then, and want a new one begun. */
function wasSessionEnded(error: unknown): boolean {
  if (!(error instanceof StreamableHTTPError)) return false;
  return error.code === 404 || (error.code === 400 && namesUnknownSession(error.message));
}

/** Such as "No valid session ID provided" or "Server not initialized". */
function namesUnknownSession(text: string): boolean {
  return (
    /\b(?:session|initialized)\b/i.test(text) &&
    /\b(?:no|not|invalid|unknown|expired)\b/i.test(text)
  );
}

/** Between two requests a service may end a connection that we are about to use again. */
function wasSocketReset(error: unknown): boolean {
  return error instanceof TypeError && RESET_SOCKET_CODES.includes(codeOf(error.cause));
}
