/**
 * The server on this computer through which the agent engine reaches the tools of the application:
 * a tool server of the Model Context Protocol for each session of the engine.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';

export interface HostBridgeOptions {
  readonly host?: string;
  readonly port?: number;
  readonly log?: (line: string) => void;
  /** Hears of every request first; true when it answered. */
  readonly connectorRequest?: (
    request: IncomingMessage,
    response: ServerResponse,
  ) => Promise<boolean>;
  /** Adds the tools of other services to a new tool server. */
  readonly registerTools?: (server: McpServer, sessionKey: string) => void;
}

export interface HostBridgeHandle {
  readonly url: string;
  /** The one token of the session key; a new one after it was revoked. */
  issueSessionToken(sessionKey: string): string;
  /** Ends the sessions that were opened with the key's token. */
  revokeSessionToken(sessionKey: string): void;
  /** The chat that controls the desktop. */
  desktopHolder(): string | null;
  /** Takes the desktop from the chat that controls it, and gives that chat. */
  stopDesktop(): string | null;
  close(): Promise<void>;
}

export async function startHostBridge(_options: HostBridgeOptions = {}): Promise<HostBridgeHandle> {
  throw new Error('host-bridge-not-built');
}
