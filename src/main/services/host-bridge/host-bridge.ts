/**
 * The server on this computer through which the agent engine reaches the tools of the application,
 * by the Model Context Protocol. Nobody gets in without a token that the bridge issued.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { StopKey } from '../../../shell/shell.ts';
import type { HostBackend } from './backends/host-backend.ts';
import type { AppRule, PolicyLanguage } from './computer-use/access-policy.ts';
import type { ApproveAction } from './computer-use/tool-guard.ts';

/** What agents see and drive, and who has a say in that. */
export interface DesktopOptions {
  readonly backend: HostBackend;
  readonly approve: ApproveAction;
  readonly language: () => PolicyLanguage;
  /** The user ends the agent's control with it. */
  readonly stopKey?: StopKey | undefined;
  /** The stop key ended the control of this chat. */
  readonly onStop?: (chatId: string) => void;
  /** All whose windows belong to this application. */
  readonly ownProcesses: () => Promise<readonly number[]>;
  readonly appRules?: () => readonly AppRule[];
  /** After this long without an action another chat may have the desktop. */
  readonly lockIdleMs?: number;
}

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
  /** Without it agents have no tools for the desktop. */
  readonly desktop?: DesktopOptions | undefined;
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
