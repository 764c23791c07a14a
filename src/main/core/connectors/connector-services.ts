import type { HostedServer } from '../../../domain/connectors/connector-imports.ts';
import type { ConnectorEntry } from '../../../domain/settings/settings-document.ts';

/** What the rest of the application asks of the connectors of this computer. */
export interface ConnectorServices {
  /** With the user's key where the connector takes one. Answers the stored entry, connected. */
  connectCatalog(catalogId: string, apiKey?: string): Promise<ConnectorEntry>;
  /** A server that another application on this computer knows. */
  connectHosted(id: string, name: string, server: HostedServer): Promise<ConnectorEntry>;
  /** Forgets its keys too. */
  disconnect(id: string): Promise<void>;
}
