import type { IncomingMessage, ServerResponse } from 'node:http';
import type { HostedServer } from '../../../domain/connectors/connector-imports.ts';
import type { ConnectorEntry } from '../../../domain/settings/settings-document.ts';
import type { ConnectorGrants } from '../../services/agent/agent-options.ts';
import type { StdioDefinition } from '../../services/connectors/connector-service.ts';
import type { SaveSteps } from '../settings/settings-saver.ts';

/** What the rest of the application asks of the connectors of this computer. */
export interface ConnectorServices {
  /** With the user's key where the connector takes one. Answers the stored entry, connected. */
  connectCatalog(catalogId: string, apiKey?: string): Promise<ConnectorEntry>;
  /** A server that another application on this computer knows. */
  connectHosted(id: string, name: string, server: HostedServer): Promise<ConnectorEntry>;
  /** How an imported command is started; null for every other connector. */
  stdioDefinition(id: string): Promise<StdioDefinition | null>;
  /** Forgets its keys too. */
  disconnect(id: string): Promise<void>;
  /** What a page's list becomes when it is stored, and whom to disconnect then. */
  readonly fromSave: SaveSteps['connectors'];
  /** For the engines: each may use the connectors that it has a grant for. */
  readonly grants: ConnectorGrants;
  /** Answers an engine's request for a connector; false when it is for somebody else. */
  handleRequest(request: IncomingMessage, response: ServerResponse): Promise<boolean>;
  /** Ends the connections; what they need to be made again stays. */
  signOut(): Promise<void>;
  close(): Promise<void>;
}
