/**
 * Keeps one live connection for each connector that this application reaches itself, with all that it
 * takes to make one: the sealed credentials, the sign-in in the user's browser, and the start of
 * imported commands. Engines use the connections through the gateway and never see a key.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { isConnectorApiKey } from '../../../domain/connectors/connector-api-key.ts';
import {
  type ConnectorCatalogEntry,
  catalogConnector,
} from '../../../domain/connectors/connector-catalog.ts';
import type { HostedServer } from '../../../domain/connectors/connector-imports.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { equal } from '../../../shared/unknown-values.ts';
import { connectCatalogue } from './connections/connect-catalogue.ts';
import { connectHosted } from './connections/connect-hosted.ts';
import {
  type Attempt,
  assertCurrent,
  type ConnectorConnection,
  cancelled,
} from './connections/connector-connection.ts';
import { fetchBounded } from './connections/connector-fetch.ts';
import { CATALOG_TOOLS_TIMEOUT_MS } from './connections/reach-connector.ts';
import type { CallerFolder, ConnectorServiceOptions } from './connector-options.ts';
import {
  type ConnectorCredentials,
  StoredCredentials,
} from './credentials/connector-credentials.ts';
import { hostedSecrets } from './credentials/hosted-secrets.ts';
import { KnownSecrets } from './credentials/known-secrets.ts';
import { ConnectorGateway } from './gateway/connector-gateway.ts';
import { ConnectorGrants } from './gateway/connector-grants.ts';
import type { GatewayConnector } from './gateway/gateway-server.ts';
import { CallbackServer } from './sign-in/callback-server.ts';
import { CONNECTOR_CALLBACK_PORT, CONNECTOR_OAUTH_CLIENT } from './sign-in/client-metadata.ts';

const CLIENT_VERSION_UNKNOWN = '0.0.0';
const SERVER_AUTHORIZATION_MAX = 64_000;

export interface ConnectOptions {
  /** The user asked for it: a browser may open, and an imported command start without a question. */
  readonly interactive?: boolean;
  readonly apiKey?: string | undefined;
  readonly server?: HostedServer | undefined;
  /** Drops the attempt that this call started. */
  readonly signal?: AbortSignal;
  /** Where the agents work for which it is made. */
  readonly folder?: CallerFolder;
}

export interface StdioDefinition {
  /** The program with its arguments. */
  readonly command: readonly string[];
  readonly env: Readonly<Record<string, string>>;
}

export class ConnectorService {
  readonly #options: ConnectorServiceOptions;
  readonly #connections = new Map<string, ConnectorConnection>();
  /** Imported commands that may start again without a question. */
  readonly #spawned = new Set<string>();
  readonly #secrets = new KnownSecrets();
  readonly #stored: StoredCredentials;
  readonly #callbacks: CallbackServer;
  readonly #grants: ConnectorGrants;
  readonly #gateway: ConnectorGateway;
  #isClosed = false;

  /** The grants may be issued before this service is needed. */
  constructor(options: ConnectorServiceOptions, grants = new ConnectorGrants()) {
    this.#options = options;
    this.#stored = new StoredCredentials(options);
    this.#callbacks = new CallbackServer(options.callbackPort ?? CONNECTOR_CALLBACK_PORT);
    this.#grants = grants;
    this.#gateway = new ConnectorGateway((id, token) => this.#connectorFor(id, token));
  }

  /** Gives the number of the connector's tools; 0 when a connection is used again unasked. */
  async connect(id: string, options: ConnectOptions = {}): Promise<number> {
    const { interactive = true, apiKey, server, signal } = options;
    signal?.throwIfAborted();
    const entry = this.#entryOf(id);
    const isKnown = entry
      ? entry.transport === 'remote' && !server
      : server !== undefined || this.#stored.has(id);
    if (!isKnown) throw new Error('Unknown remote connector');
    if (this.#isClosed) throw new Error('Connector service is closed');
    if (apiKey !== undefined && !(entry?.apiKey && isConnectorApiKey(apiKey))) {
      throw new Error('Invalid API key');
    }
    const replaced = server ? { server } : apiKey !== undefined ? { apiKey } : undefined;
    const held = this.#connections.get(id);
    // An engine may just be trying without a browser: the user's own attempt takes its place.
    if (replaced || (held?.pending && interactive && !held.interactive)) {
      this.disconnect(id, false).catch(() => {});
    }
    const live = this.#connections.get(id);
    if (live?.pending) return live.pending;
    if (live?.client) {
      if (!interactive) return 0;
      const tools = await this.#probe(id, live, live.client, signal);
      if (tools !== null) return tools;
      return this.connect(id, options);
    }
    return this.#begin(id, { ...options, interactive }, replaced);
  }

  async disconnect(id: string, forget = true): Promise<void> {
    const connection = this.#connections.get(id);
    this.#connections.delete(id);
    connection?.abort.abort(cancelled());
    const cancelling = connection?.cancel?.();
    const failures: unknown[] = [];
    if (forget) {
      this.#spawned.delete(id);
      this.#grants.revoke(id);
      try {
        this.#stored.forget(id);
      } catch (error) {
        failures.push(error);
      }
    }
    try {
      await cancelling;
      await connection?.client?.close();
    } catch (error) {
      failures.push(error);
    }
    if (failures.length > 1) {
      throw new AggregateError(failures, 'Connector disconnect failed', { cause: failures[0] });
    }
    if (failures.length === 1) throw failures[0];
  }

  /** What they need to be made again stays, but for the leave to start commands. */
  async disconnectAll(): Promise<void> {
    this.#spawned.clear();
    await Promise.allSettled([...this.#connections.keys()].map(id => this.disconnect(id, false)));
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    this.#grants.revoke();
    const callbacks = this.#callbacks.close();
    await Promise.allSettled([this.disconnectAll(), this.#gateway.close(), callbacks]);
    this.#secrets.forgetAll();
  }

  /** What a server needs to use the service by itself; the user has just signed in for it. */
  async authorizationForServer(id: string): Promise<string> {
    if (!this.#connections.get(id)?.client) {
      throw new VerdalError('remote-connector-authorization-required');
    }
    const text = JSON.stringify(await this.#stored.read(id));
    // The engine there would put something else in the place of the marks.
    if (text.length > SERVER_AUTHORIZATION_MAX || /\{(?:file|env):/.test(text)) {
      throw new VerdalError('remote-connector-authorization-invalid');
    }
    return text;
  }

  /** How an imported command is started; null for every other connector. */
  async stdioDefinition(id: string): Promise<StdioDefinition | null> {
    const { server } = await this.#stored.read(id);
    if (server?.transport !== 'stdio') return null;
    return { command: [server.command, ...server.args], env: { ...server.env } };
  }

  newClient(): Client {
    return new Client({ name: 'tarn-verdal', version: this.#version }, { capabilities: {} });
  }

  /** Whether it answered: every request that isn't for a connector is somebody else's. */
  handleRequest(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    return this.#gateway.handle(request, response);
  }

  get #version(): string {
    return this.#options.clientVersion ?? CLIENT_VERSION_UNKNOWN;
  }

  #entryOf(id: string): ConnectorCatalogEntry | undefined {
    return (this.#options.catalogEntry ?? catalogConnector)(id);
  }

  /** Null when the connection serves no more; it is gone then. */
  async #probe(
    id: string,
    connection: ConnectorConnection,
    client: Client,
    signal: AbortSignal | undefined,
  ): Promise<number | null> {
    const isCurrent = () => this.#isCurrent(id, connection) && !signal?.aborted;
    const ends = AbortSignal.any([connection.abort.signal, ...(signal ? [signal] : [])]);
    try {
      const options = { timeout: CATALOG_TOOLS_TIMEOUT_MS, signal: ends };
      const { tools } = await client.listTools(undefined, options);
      assertCurrent({ isCurrent });
      return tools.length;
    } catch (error) {
      assertCurrent({ isCurrent }, error);
      await this.disconnect(id, false);
      return null;
    }
  }

  #begin(
    id: string,
    options: ConnectOptions & { readonly interactive: boolean },
    replaced: ConnectorCredentials | undefined,
  ): Promise<number> {
    const { signal } = options;
    const connection: ConnectorConnection = {
      abort: new AbortController(),
      interactive: options.interactive,
    };
    this.#connections.set(id, connection);
    const isCurrent = () => this.#isCurrent(id, connection);
    const drop = () => {
      if (isCurrent()) this.disconnect(id, false).catch(() => {});
    };
    signal?.addEventListener('abort', drop, { once: true });
    const attempt = { id, connection, isCurrent };
    const pending = this.#establish(attempt, options, replaced)
      .catch(error => {
        if (this.#isClosed) throw new Error('Application closed', { cause: error });
        if (!isCurrent()) throw cancelled(error);
        this.#connections.delete(id);
        throw error;
      })
      .finally(() => {
        signal?.removeEventListener('abort', drop);
        delete connection.pending;
      });
    connection.pending = pending;
    return pending;
  }

  async #establish(
    attempt: Attempt,
    options: ConnectOptions,
    replaced: ConnectorCredentials | undefined,
  ): Promise<number> {
    const { id } = attempt;
    if (replaced) {
      this.#secrets.add(
        replaced.apiKey,
        ...(replaced.server ? hostedSecrets(replaced.server) : []),
      );
      await this.#stored.write(id, replaced, () => assertCurrent(attempt));
    }
    const credentials = replaced ?? (await this.#stored.read(id));
    assertCurrent(attempt);
    const services = {
      callbacks: this.#callbacks,
      stored: this.#stored,
      secrets: this.#secrets,
      openExternal: this.#options.openExternal,
      newClient: () => this.newClient(),
      fetch: fetchBounded(this.#options.fetch ?? fetch),
      clientMetadata: this.#options.oauthClientMetadata ?? CONNECTOR_OAUTH_CLIENT,
    };
    const entry = this.#entryOf(id);
    const tools = entry
      ? await connectCatalogue(services, attempt, entry, credentials)
      : await connectHosted(services, attempt, await this.#leaveFor(attempt, credentials, options));
    this.#dropWhenItEnds(attempt);
    if (credentials.server?.transport === 'stdio' && !equal(tools, credentials.offered)) {
      const latest = { ...credentials, offered: tools };
      await this.#stored.write(id, latest, () => assertCurrent(attempt));
    }
    return tools.length;
  }

  /**
   * An engine asks for the tools when it starts, long before a task of its could ask the user whether
   * the command may start.
   */
  async #offeredBefore(id: string): Promise<readonly Tool[] | null> {
    if (this.#connections.has(id) || this.#spawned.has(id) || this.#entryOf(id)) return null;
    const { server, offered } = await this.#stored.read(id);
    if (server?.transport !== 'stdio' || !offered) return null;
    this.#secrets.add(...hostedSecrets(server));
    return offered;
  }

  /** The imported server, once it may start. */
  async #leaveFor(
    attempt: Attempt,
    { server }: ConnectorCredentials,
    { folder }: ConnectOptions,
  ): Promise<HostedServer> {
    if (!server) throw new Error('Unknown remote connector');
    const { id, connection } = attempt;
    this.#secrets.add(...hostedSecrets(server));
    if (server.transport !== 'stdio') return server;
    if (!connection.interactive && !this.#spawned.has(id)) {
      const { approveSpawn, enabled } = this.#options;
      const approval = folder && (await approveSpawn?.(id, folder, connection.abort.signal));
      if (approval?.decision !== 'allow' || !attempt.isCurrent() || !enabled(id)) {
        throw new VerdalError('connector-spawn-denied');
      }
    }
    this.#spawned.add(id);
    return server;
  }

  /** A command may end by itself: its next use starts it again. */
  #dropWhenItEnds({ id, connection, isCurrent }: Attempt): void {
    const { client } = connection;
    if (!client) return;
    client.onclose = () => {
      if (isCurrent()) this.#connections.delete(id);
    };
  }

  #isCurrent(id: string, connection: ConnectorConnection): boolean {
    return !this.#isClosed && this.#connections.get(id) === connection;
  }

  #connectorFor(id: string, token: string): GatewayConnector {
    const { enabled, approve } = this.#options;
    return {
      id,
      version: this.#version,
      isAllowed: () =>
        !this.#isClosed && token !== '' && this.#grants.allows(token, id) && enabled(id),
      reach: async (signal, folder, ended) => {
        // Another call may have begun a new one already.
        if (ended && this.#connections.get(id)?.client === ended) {
          this.disconnect(id, false).catch(() => {});
        }
        await this.connect(id, { interactive: false, signal, folder });
        const client = this.#connections.get(id)?.client;
        if (!client) throw new VerdalError('connector-reconnect-required');
        return client;
      },
      offered: () => this.#offeredBefore(id),
      current: () => this.#connections.get(id)?.client,
      approve: (call, folder, signal) => approve(id, call, folder, signal),
    };
  }
}
