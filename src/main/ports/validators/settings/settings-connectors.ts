/** The check of the connectors in the settings document. */

import { isConnectorApiKey } from '../../../../domain/connectors/connector-api-key.ts';
import { catalogConnector } from '../../../../domain/connectors/connector-catalog.ts';
import {
  APP_LIST_LIMITS,
  CONNECTOR_URL_MAX,
  type ConnectorEntry,
  type ConnectorStatus,
  LOCAL_CONNECTOR_NAME_MAX,
} from '../../../../domain/settings/settings-document.ts';
import { isLoopbackHostname } from '../../../../shared/loopback.ts';
import { entriesOf, fail, filledText, folderId, isRecord, str } from '../ipc-validate.ts';
import { orStored } from './stored-values.ts';

type Input = Readonly<Record<string, unknown>>;

const KNOWN_STATUSES: readonly ConnectorStatus[] = ['connected', 'auth-required', 'error'];

export function connectors(
  value: unknown,
  stored?: readonly ConnectorEntry[],
): readonly ConnectorEntry[] {
  const entries = entriesOf(value, APP_LIST_LIMITS.connectors, 'connectors');
  return entries.map(orStored(connector, stored));
}

function connector(value: unknown): ConnectorEntry {
  if (!isRecord(value)) return fail('connector');
  if (value.catalogId !== undefined) return catalogueConnector(value);
  const { hosted } = value;
  if (hosted === 'command' || hosted === 'http') {
    return { ...named(value), url: '', auth: 'none', hosted, ...state(value) };
  }
  const url = connectorUrl(value.url);
  return { ...named(value), url, auth: value.auth === 'oauth' ? 'oauth' : 'none', ...state(value) };
}

/** Its address and sign-in are the catalogue's: a page can't turn them elsewhere. */
function catalogueConnector(value: Input): ConnectorEntry {
  const entry = catalogConnector(str(value.catalogId, 'connector.catalogId', 100));
  if (!entry || value.id !== entry.id) return fail('unknown catalog connector');
  const { id, name, url, auth } = entry;
  return { id, catalogId: id, name, url, auth, enabled: value.enabled === true, status: 'unknown' };
}

function connectorUrl(value: unknown): string {
  const text = str(value, 'connector.url', CONNECTOR_URL_MAX);
  if (!/^https?:\/\/\S+$/.test(text)) return fail('connector.url must be an http(s) URL');
  const url = URL.parse(text) ?? fail('connector.url is not a URL');
  const isAllowed = url.protocol === 'https:' || isLoopbackHostname(url.hostname);
  return isAllowed ? text : fail('connector.url must be https');
}

function named(value: Input): Pick<ConnectorEntry, 'id' | 'name'> {
  return {
    id: folderId(value.id, 'connector.id'),
    name: filledText(value.name, 'connector.name', LOCAL_CONNECTOR_NAME_MAX),
  };
}

function state(value: Input): Pick<ConnectorEntry, 'enabled' | 'status'> {
  const status = KNOWN_STATUSES.find(known => known === value.status) ?? 'unknown';
  return { enabled: value.enabled === true, status };
}

export function connectorApiKey(value: unknown): string {
  return isConnectorApiKey(value) ? value : fail('Invalid API key');
}
