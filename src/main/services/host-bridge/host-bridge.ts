/**
 * The server on this computer through which the agent engine reaches the tools of the application,
 * by the Model Context Protocol. Nobody gets in without a token that the bridge issued.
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
  /**
   * Whether a shell line may run for which the engine asked no leave: it finds no command in it.
   * Without this none does.
   */
  readonly allowsUnaskedLine?: (line: string) => boolean;
  /** Gives its tools to the tool server of a new session. */
  readonly registerTools?: (server: McpServer, toolSession: string) => void;
}

export interface HostBridgeHandle {
  readonly url: string;
  /** The one token of the session key; a new one after it was revoked. */
  issueSessionToken(sessionKey: string): string;
  /** Ends the sessions that were opened with the key's token. */
  revokeSessionToken(sessionKey: string): void;
  /** Leave was given for this shell line. */
  allowCommand(line: string): void;
  /** Where the agents work that call the tools of this session. Fails when the engine doesn't tell. */
  folderOf(toolSession: string): Promise<string>;
  /** The chat that controls the desktop. */
  desktopHolder(): string | null;
  /** Takes the desktop from the chat that controls it, and gives that chat. */
  stopDesktop(): string | null;
  close(): Promise<void>;
}
