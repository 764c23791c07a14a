/** What the connectors need of the rest of the application. */
import type { OAuthClientMetadata } from '@modelcontextprotocol/sdk/shared/auth.js';
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { ConnectorCatalogEntry } from '../../../domain/connectors/connector-catalog.ts';

export interface Approval {
  readonly decision: 'allow' | 'deny';
}

/** Asks the engine that calls where its agents work: each task has a folder of its own. */
export type CallerFolder = () => Promise<string>;

export interface ToolCall {
  readonly tool: string;
  readonly args: unknown;
}

export interface ConnectorServiceOptions {
  /** The sealed credentials of a connector. */
  readonly read: (id: string) => string | null;
  /** Null forgets them. */
  readonly write: (id: string, sealed: string | null) => void;
  /** Fails where secrets could only be kept in the clear. */
  readonly encrypt: (text: string) => Promise<string>;
  readonly decrypt: (sealed: string) => Promise<string>;
  /** Opens an address in the user's browser. */
  readonly openExternal: (url: string) => Promise<void>;
  readonly enabled: (id: string) => boolean;
  /** Whether the agent that works in the folder may call the tool. */
  readonly approve: (
    id: string,
    call: ToolCall,
    folder: CallerFolder,
    signal: AbortSignal,
  ) => Promise<Approval>;
  /** Whether an imported command may start for the agent that works in the folder; none does without. */
  readonly approveSpawn?: (
    id: string,
    folder: CallerFolder,
    signal: AbortSignal,
  ) => Promise<Approval>;
  readonly clientVersion?: string;
  readonly callbackPort?: number;
  readonly oauthClientMetadata?: ConnectorClientMetadata;
  readonly catalogEntry?: (id: string) => ConnectorCatalogEntry | undefined;
  readonly fetch?: FetchLike;
}

/** How the application introduces itself where the user signs in. */
export type ConnectorClientMetadata = Omit<OAuthClientMetadata, 'redirect_uris'> & {
  /** Where it is published, for services that read it there. */
  readonly client_id?: string;
  readonly application_type?: 'native';
};
