/** What servers that are connected directly have for their own agents, above all their connectors. */
import { z } from 'zod';
import type { ConnectorCatalogEntry } from '../../../../domain/connectors/connector-catalog.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  connectorIdSchema,
  type RemoteConnectorInput,
  remoteConnectorInputSchema,
} from '../../../../domain/servers/server-connector-input.ts';
import {
  type RemoteConnector,
  remoteConnectorsSchema,
} from '../../../../domain/servers/server-connectors.ts';
import {
  MANAGED_VERSION,
  type RemoteCapabilities,
} from '../../../../domain/servers/server-features.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import { hostedSecrets } from '../../connectors/credentials/hosted-secrets.ts';
import { KnownSecrets } from '../../connectors/credentials/known-secrets.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import {
  addressDefinition,
  assertPublishable,
  type ConnectorDefinition,
  type ConnectorRecord,
  catalogDefinition,
  commandDefinition,
  connectorKey,
} from './connector-record.ts';

/** Managed servers aren't asked: it is the same on all of them. */
const MANAGED_CAPABILITIES: RemoteCapabilities = {
  version: MANAGED_VERSION,
  ...{ browser: false, connectors: false, schedules: true, skills: false, memory: false },
};
/** Shorter values are words that occur anywhere. */
const SECRET_MIN_LENGTH = 8;

const receiptSchema = z.object({ nativeAuth: z.boolean() });

export interface RemoteFeaturesOptions {
  readonly connections: RemoteConnections;
  readonly catalogEntry: (id: string) => ConnectorCatalogEntry | undefined;
  /** Signs in to the service for a server alone, and gives what the server needs to use it. */
  readonly authorize: (
    scope: string,
    entry: ConnectorCatalogEntry,
    apiKey?: string,
  ) => Promise<string>;
  /** Ends the sign-in that is under way, and forgets the last one. */
  readonly cancelAuthorization: (scope: string) => Promise<void>;
}

/** One connector of one server while it is being set up. */
interface Change {
  readonly connectionId: string;
  readonly directory: string;
  readonly key: string;
  /** Fails once the connector was removed. */
  readonly assertWanted: () => void;
}

export class RemoteFeaturesService {
  readonly #options: RemoteFeaturesOptions;
  readonly #connections: RemoteConnections;
  readonly #secrets = new KnownSecrets();
  /** What changes the connectors of one server goes one after another. */
  readonly #changes = new SerialQueue();
  /** How often each connector was removed. */
  readonly #removals = new Map<string, number>();

  constructor(options: RemoteFeaturesOptions) {
    this.#options = options;
    this.#connections = options.connections;
  }

  async capabilities(connectionId: string): Promise<RemoteCapabilities> {
    if (this.#connections.get(connectionId).kind !== 'opencode') return MANAGED_CAPABILITIES;
    return this.#connections.capabilities(connectionId, '/', true);
  }

  async list(connectionId: string, directory: string): Promise<readonly RemoteConnector[]> {
    this.#connections.assertDirect(connectionId);
    if (!(await this.capabilities(connectionId)).connectors) return [];
    const { v2 } = await this.#connections.clients(connectionId, directory);
    const [listed, states] = await Promise.all([
      this.#connections.directControl(connectionId, directory, 'connectors.list'),
      v2.mcp.status({ directory }).then(
        ({ data }) => data,
        () => undefined,
      ),
    ]);
    return remoteConnectorsSchema.parse(listed).map(connector => ({
      ...connector,
      toolCount: null,
      status: statusOf(ownValue(states, `connector_${connector.id}`)?.status),
    }));
  }

  /** Adds the connector, or replaces the one with its id. The user has agreed to what it shares. */
  async configure(
    connectionId: string,
    directory: string,
    given: RemoteConnectorInput,
  ): Promise<RemoteConnector> {
    const input = remoteConnectorInputSchema.parse(given);
    const key = connectorKey(input.id);
    if (!input.shareCredentials) throw new VerdalError('remote-connector-consent-required');
    const scope = scopeOf(connectionId, key);
    const removals = this.#removals.get(scope);
    const assertWanted = () => {
      if (this.#removals.get(scope) === removals) return;
      throw new VerdalError('remote-connector-operation-cancelled');
    };
    const change = { connectionId, directory, key, assertWanted };
    return this.#changes.run(connectionId, () => this.#configure(change, input));
  }

  async remove(connectionId: string, directory: string, connectorId: string): Promise<void> {
    if (!connectorIdSchema.safeParse(connectorId).success) {
      throw new VerdalError('invalid-remote-connector-id');
    }
    const key = connectorKey(connectorId);
    const scope = scopeOf(connectionId, key);
    this.#removals.set(scope, (this.#removals.get(scope) ?? 0) + 1);
    const cancelling = this.#options.cancelAuthorization(scope);
    // The queue may take a while to come to it.
    cancelling.catch(() => {});
    await this.#changes.run(connectionId, async () => {
      await cancelling;
      this.#connections.assertDirect(connectionId);
      const { featurePublish } = await this.capabilities(connectionId).catch(() => ({
        featurePublish: false,
      }));
      const payload = { id: key, ...(featurePublish && { reportLegacy: true }) };
      const receipt = receiptSchema.safeParse(
        await this.#connections.directControl(
          connectionId,
          directory,
          'connectors.remove',
          payload,
        ),
      );
      if (receipt.data?.nativeAuth !== false) await this.#clearEngine(connectionId, directory, key);
    });
  }

  close(): void {
    this.#secrets.forgetAll();
  }

  async #configure(change: Change, input: RemoteConnectorInput): Promise<RemoteConnector> {
    const { connectionId, directory, key, assertWanted } = change;
    this.#connections.assertDirect(connectionId);
    const { connectors, featurePublish } = await this.capabilities(connectionId);
    if (!connectors) throw new VerdalError('remote-server-features-unavailable');
    assertWanted();
    const definition = await this.#definitionOf(change, input, !featurePublish);
    const { name, url, catalogId, enabled } = input;
    const record: ConnectorRecord = {
      id: key,
      name,
      url,
      ...(definition.type === 'local' && input.command && { command: definition.command }),
      ...(catalogId !== undefined && { catalogId }),
      definition,
    };
    await (featurePublish
      ? this.#publish(change, record)
      : this.#saveThroughEngine(change, record));
    assertWanted();
    if (enabled) {
      const payload = { directory, ids: [key] };
      await this.#connections.directControl(connectionId, directory, 'connectors.prepare', payload);
      assertWanted();
    }
    const listed = await this.list(connectionId, directory);
    return (
      listed.find(({ id }) => id === key) ?? {
        ...{ id: key, name, url, enabled },
        status: 'error',
        toolCount: null,
      }
    );
  }

  async #definitionOf(
    { connectionId, key, assertWanted }: Change,
    input: RemoteConnectorInput,
    isLegacy: boolean,
  ): Promise<ConnectorDefinition> {
    const { command, catalogId, url, enabled, apiKey } = input;
    if (command) {
      this.#hide(Object.values(input.environment ?? {}));
      return commandDefinition(command, input, isLegacy);
    }
    if (catalogId !== undefined) {
      const entry = this.#options.catalogEntry(catalogId);
      if (entry?.transport !== 'remote' || entry.url !== url) {
        throw new VerdalError('remote-connector-consent-required');
      }
      const scope = scopeOf(connectionId, key);
      const credentials = await this.#options.authorize(scope, entry, apiKey);
      assertWanted();
      return catalogDefinition(catalogId, key, credentials, enabled, isLegacy);
    }
    if (apiKey !== undefined) throw new VerdalError('remote-connector-authorization-invalid');
    const definition = addressDefinition(input);
    if (definition.type === 'remote') {
      this.#hide(hostedSecrets({ transport: 'http', url, headers: definition.headers }));
    }
    return definition;
  }

  async #publish({ connectionId, directory, key }: Change, record: ConnectorRecord): Promise<void> {
    assertPublishable(record);
    const payload = { id: key, record, replace: true };
    const receipt = receiptSchema.safeParse(
      await this.#connections.directControl(connectionId, directory, 'connectors.publish', payload),
    );
    if (!receipt.success) throw new VerdalError('remote-connector-config-unconfirmed');
    if (receipt.data.nativeAuth) await this.#clearEngine(connectionId, directory, key);
  }

  /** An older server takes the record from among the passwords of its engine, and leaves it there. */
  async #saveThroughEngine(
    { connectionId, directory, key, assertWanted }: Change,
    record: ConnectorRecord,
  ): Promise<void> {
    const ask = (operation: 'connectors.list' | 'connectors.remove' | 'connectors.save') =>
      this.#connections.directControl(
        connectionId,
        directory,
        operation,
        operation === 'connectors.list' ? {} : { id: key },
      );
    const known = remoteConnectorsSchema.parse(await ask('connectors.list'));
    assertWanted();
    if (known.some(({ id }) => id === key)) {
      await ask('connectors.remove');
      assertWanted();
    }
    const { v2 } = await this.#connections.clients(connectionId, directory);
    const auth = { type: 'api', key: JSON.stringify(record) } as const;
    const { error } = await v2.auth.set({ providerID: engineEntry(key), auth });
    if (error) throw new VerdalError('remote-connector-config-unconfirmed');
    assertWanted();
    await ask('connectors.save');
  }

  async #clearEngine(connectionId: string, directory: string, key: string): Promise<void> {
    const { v2 } = await this.#connections.clients(connectionId, directory);
    const isCleared = await v2.auth.remove({ providerID: engineEntry(key) }).then(
      ({ error }) => !error,
      () => false,
    );
    if (!isCleared) throw new VerdalError('remote-connector-cleanup-required');
  }

  #hide(secrets: readonly string[]): void {
    this.#secrets.add(...secrets.filter(({ length }) => length >= SECRET_MIN_LENGTH));
  }
}

function scopeOf(connectionId: string, key: string): string {
  return `${connectionId}:${key}`;
}

function engineEntry(key: string): string {
  return `tarn_connector_${key}`;
}

function statusOf(state: string | undefined): RemoteConnector['status'] {
  switch (state) {
    case 'connected':
      return 'connected';
    case 'needs_auth':
    case 'needs_client_registration':
      return 'auth-required';
    case 'failed':
      return 'error';
    default:
      return 'unknown';
  }
}
