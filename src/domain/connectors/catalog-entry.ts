/** What the catalogue tells of a connector. */
import type { ConnectorEntry } from '../settings/settings-document.ts';

/** In the order in which the catalogue shows them. */
export const CONNECTOR_CATEGORIES = [
  'productivity',
  'development',
  'data',
  'ai',
  'communication',
  'design',
  'devops',
  'finance',
  'other',
] as const;

type ConnectorCategory = (typeof CONNECTOR_CATEGORIES)[number];

/** Where the user's key travels on every request. */
export interface ConnectorApiKeySpec {
  readonly placement: 'header' | 'query';
  readonly name: string;
  readonly prefix?: string;
  /** Other headers under which other programs keep the same key. */
  readonly aliases?: readonly string[];
  readonly optional?: true;
}

export interface ConnectorCatalogEntry {
  readonly id: string;
  readonly name: string;
  readonly category: ConnectorCategory;
  readonly description: { readonly ru: string; readonly en: string };
  /** Started by the engine as a command, or reached at the provider's address. */
  readonly transport: 'local' | 'remote';
  readonly auth: ConnectorEntry['auth'];
  /** Empty for a local one. */
  readonly url: string;
  /** The day on which the sources were last read. */
  readonly checkedAt: string;
  /** The pages that tell how the connector is reached, at least one. */
  readonly evidence: readonly string[];
  readonly command?: readonly string[];
  /** The program of the same server where it is installed ahead of time. */
  readonly binary?: string;
  readonly apiKey?: ConnectorApiKeySpec;
  /** The sign-in may name the published description of this application as its client. */
  readonly oauthClient?: 'metadata';
}

/** The connector that a user gets of it. */
export function connectorOf({ id, name, url, auth }: ConnectorCatalogEntry): ConnectorEntry {
  return { id, catalogId: id, name, url, auth, enabled: true, status: 'unknown' };
}
