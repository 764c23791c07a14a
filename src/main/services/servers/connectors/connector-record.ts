/** What a server is given to keep of a connector, and how its engine reaches it. */
import { hash } from 'node:crypto';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteConnectorInput } from '../../../../domain/servers/server-connector-input.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';

const TIMEOUT_MS = 60_000;
const PUBLISHED_RECORD_BYTES = 128_000;

const LEGACY_RUNTIME = '/opt/tarn-server/runtime';
const LEGACY_CONNECTOR_NODE = `${LEGACY_RUNTIME}/node/bin/node`;
const LEGACY_CONNECTOR_PROXY = `${LEGACY_RUNTIME}/connector-proxy.mjs`;
/** The programs that servers have, and where older ones keep them. */
const LEGACY_EXECUTABLES: Readonly<Record<string, string>> = {
  node: LEGACY_CONNECTOR_NODE,
  npx: `${LEGACY_RUNTIME}/node/bin/npx`,
  python3: '/usr/bin/python3',
  python: '/usr/bin/python3',
};

type Values = Readonly<Record<string, string>>;

/** In the form of the engine's own configuration. */
export type ConnectorDefinition = { readonly enabled: boolean; readonly timeout: number } & (
  | {
      readonly type: 'local';
      readonly command: readonly string[];
      readonly environment: Values;
    }
  | {
      readonly type: 'remote';
      readonly url: string;
      readonly oauth: false;
      readonly headers: Values;
    }
);

export interface ConnectorRecord {
  readonly id: string;
  readonly name: string;
  readonly url: string;
  readonly command?: readonly string[];
  readonly catalogId?: string;
  readonly definition: ConnectorDefinition;
}

/** The id under which servers keep the connector. */
export function connectorKey(id: string): string {
  return /^[0-9a-f]{32}$/.test(id) ? id : hash('sha256', id).slice(0, 32);
}

/** A command of this computer has the same id on the same server whenever it is published. */
export function publishedConnectorId(connectionId: string, connectorId: string): string {
  return `remote_${hash('sha256', `${connectionId}:${connectorId}`).slice(0, 24)}`;
}

export function commandDefinition(
  [program = '', ...rest]: readonly string[],
  { enabled, environment = {} }: Pick<RemoteConnectorInput, 'enabled' | 'environment'>,
  isLegacy: boolean,
): ConnectorDefinition {
  const name = program.split(/[\\/]/).at(-1) ?? '';
  const legacy = ownValue(LEGACY_EXECUTABLES, name);
  if (legacy === undefined) throw new VerdalError('remote-connector-command-unsupported');
  const command = [isLegacy ? legacy : name, ...rest];
  return { type: 'local', command, enabled, timeout: TIMEOUT_MS, environment };
}

/** The server reaches the service through a program of its own, which renews the sign-in. */
export function catalogDefinition(
  catalogId: string,
  key: string,
  credentials: string,
  enabled: boolean,
  isLegacy: boolean,
): ConnectorDefinition {
  const proxy = isLegacy ? [LEGACY_CONNECTOR_NODE, LEGACY_CONNECTOR_PROXY] : ['catalog-proxy'];
  return {
    type: 'local',
    command: [...proxy, catalogId, key],
    enabled,
    timeout: TIMEOUT_MS,
    environment: { TARN_CONNECTOR_CREDENTIALS: credentials },
  };
}

export function addressDefinition({
  url,
  enabled,
  headers = {},
  bearerToken,
}: RemoteConnectorInput): ConnectorDefinition {
  const authorization = bearerToken !== undefined && { Authorization: `Bearer ${bearerToken}` };
  return {
    type: 'remote',
    url,
    enabled,
    oauth: false,
    headers: { ...headers, ...authorization },
    timeout: TIMEOUT_MS,
  };
}

/** Fails where the server would refuse the record, or keep another text than this one. */
export function assertPublishable(record: ConnectorRecord): void {
  const text = JSON.stringify(record, (_, value: unknown) => {
    if (typeof value === 'string' && !value.isWellFormed()) throw invalid();
    return value;
  });
  if (Buffer.byteLength(text) > PUBLISHED_RECORD_BYTES) throw invalid();
}

function invalid(): VerdalError {
  return new VerdalError('invalid-connector-record');
}
