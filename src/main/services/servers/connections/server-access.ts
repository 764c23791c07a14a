/**
 * Keeps open what leads to the servers: one transport for each server and each of its environments,
 * and the engine clients on top. A generation that has ended loses both at once.
 */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteEnvironment } from '../../../../domain/servers/environments.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { remoteDirectorySchema, remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import { type LoopbackPorts, remoteFetch } from '../transport/remote-fetch.ts';
import type { RemoteTransport } from '../transport/remote-transport.ts';
import type { RemoteClients } from './remote-clients.ts';
import type { SavedServers } from './saved-servers.ts';
import type { ServerCredentials } from './server-credentials.ts';

const CLIENTS_MAX = 128;
const SCOPES_MAX = 128;

/** A server, or one generation of one of its environments. */
export type RemoteScope = Omit<RemoteClients, 'sdk' | 'v2'>;

interface ScopeName {
  readonly connectionId: string;
  readonly environmentId?: string | undefined;
  readonly generation?: number | undefined;
}

interface Held<Value> extends ScopeName {
  readonly value: Value;
}

export interface AccessOptions {
  readonly saved: SavedServers;
  readonly credentials: ServerCredentials;
  readonly loopbackPorts: LoopbackPorts | undefined;
}

export class ServerAccess {
  readonly #options: AccessOptions;
  readonly #lifetimes = new Map<string, AbortController>();
  readonly #scopes = new Map<string, Held<RemoteScope>>();
  /** The one that was used last comes last. */
  readonly #clients = new Map<string, Held<RemoteClients>>();
  /** The newest that is known of each environment. */
  readonly #environments = new Map<string, Held<RemoteEnvironment>>();
  readonly #detached = new OperationEpochs('remote-operation-cancelled');

  constructor(options: AccessOptions) {
    this.#options = options;
  }

  /** Aborted when the server is disconnected; undefined when it was. */
  lifetime(id: string): AbortSignal | undefined {
    return this.#lifetimes.get(id)?.signal;
  }

  begin(id: string): AbortSignal {
    const lifetime = this.#lifetimes.get(id) ?? new AbortController();
    this.#lifetimes.set(id, lifetime);
    return lifetime.signal;
  }

  async clients(name: ScopeName, directory: string): Promise<RemoteClients> {
    const { success, error } = remoteDirectorySchema.safeParse(directory);
    if (!success) throw new Error(error.issues[0]?.message);
    const key = keyOf(name, directory);
    const scope = await this.scope(name);
    const held = this.#clients.get(key);
    if (held) {
      this.#clients.delete(key);
      this.#clients.set(key, held);
      return held.value;
    }
    // Loaded only now: a server that can't be reached needs none of it.
    const [{ createOpencodeClient: createClassic }, { createOpencodeClient }] = await Promise.all([
      import('@opencode-ai/sdk/client'),
      import('@opencode-ai/sdk/v2/client'),
    ]);
    if (this.#scopes.get(keyOf(name))?.value !== scope) {
      throw new VerdalError('remote-operation-cancelled');
    }
    const { baseUrl, fetch } = scope;
    const options = () => ({ baseUrl, directory, fetch: asFetch(fetch) });
    const value = { ...scope, sdk: createClassic(options()), v2: createOpencodeClient(options()) };
    const [oldest] = this.#clients.keys();
    if (this.#clients.size >= CLIENTS_MAX && oldest !== undefined) this.#clients.delete(oldest);
    this.#clients.set(key, { ...name, value });
    return value;
  }

  async scope(name: ScopeName): Promise<RemoteScope> {
    const { connectionId, environmentId, generation } = name;
    const { saved, credentials, loopbackPorts } = this.#options;
    const assertAttached = this.#detached.capture(connectionId);
    assertAttached();
    const { address, kind } = saved.get(connectionId).metadata;
    this.#assertUsable(name, kind);
    const key = keyOf(name);
    const held = this.#scopes.get(key);
    if (held) return held.value;

    const { authorization, caPem } = await credentials.unlock(connectionId);
    assertAttached();
    this.#assertUsable(name, kind);
    const made = this.#scopes.get(key);
    if (made) return made.value;
    if (this.#scopes.size >= SCOPES_MAX) throw new VerdalError('remote-client-scope-limit');
    const baseUrl =
      environmentId === undefined
        ? address
        : `${address}/v1/environments/${environmentId}/opencode`;
    const loopbackPort = loopbackPorts?.(new URL(address).hostname);
    const own = {
      baseUrl,
      authorization,
      ...(loopbackPort !== undefined && { loopbackPort }),
      ...(caPem !== undefined && { caPem }),
      ...(generation !== undefined && { generation }),
    };
    const fetch = remoteFetch({ ...own, signal: this.lifetime(connectionId), loopbackPorts });
    const value = { ...own, fetch };
    this.#scopes.set(key, { ...name, value });
    return value;
  }

  /** Reaches the server as anybody could, without a password. */
  async withoutPassword(id: string): Promise<RemoteTransport> {
    const { baseUrl, caPem } = await this.scope({ connectionId: id });
    const { loopbackPorts } = this.#options;
    return remoteFetch({ baseUrl, caPem, signal: this.lifetime(id), loopbackPorts });
  }

  /** Gives what is newest: an answer that comes late tells of a generation that is gone. */
  observe(connectionId: string, environment: RemoteEnvironment): RemoteEnvironment {
    const { id: environmentId, generation } = environment;
    if (this.isRetired({ connectionId, environmentId, generation })) {
      return this.#environments.get(keyOf({ connectionId, environmentId }))?.value ?? environment;
    }
    const name = { connectionId, environmentId };
    this.#environments.set(keyOf(name), { ...name, value: environment });
    this.#drop(
      held =>
        held.connectionId === connectionId &&
        held.environmentId === environmentId &&
        this.isRetired(held),
    );
    return environment;
  }

  /** Ends every connection to the server, and forgets its password. */
  detach(id: string): void {
    this.#detached.advance(id);
    this.#lifetimes.get(id)?.abort(new VerdalError('remote-operation-cancelled'));
    this.#lifetimes.delete(id);
    this.#drop(({ connectionId }) => connectionId === id);
    this.#options.credentials.lock(id);
  }

  /** The server is removed. */
  forget(id: string): void {
    for (const [key, { connectionId }] of this.#environments) {
      if (connectionId === id) this.#environments.delete(key);
    }
  }

  close(): void {
    for (const id of [...this.#lifetimes.keys()]) this.detach(id);
    this.#detached.close();
    this.#drop(() => true);
    this.#environments.clear();
    this.#options.credentials.close();
  }

  #assertUsable(name: ScopeName, kind: string): void {
    const { environmentId, generation } = name;
    if (environmentId === undefined) return;
    if (!remoteIdSchema.safeParse(environmentId).success) {
      throw new VerdalError('invalid-environment-id');
    }
    if (kind === 'opencode') throw new VerdalError('remote-environment-not-supported');
    if (!isGeneration(generation)) throw new VerdalError('remote-confirmed-generation-required');
    if (this.isRetired(name)) throw new VerdalError('remote-environment-scope-retired');
  }

  /** Whether a newer generation is known, or that this one was stopped. */
  isRetired({ connectionId, environmentId, generation = 0 }: ScopeName): boolean {
    const newest = this.#environments.get(keyOf({ connectionId, environmentId }))?.value;
    if (!newest) return false;
    if (newest.generation === generation) return newest.status === 'stopped';
    return newest.generation > generation;
  }

  #drop(isGone: (name: ScopeName) => boolean): void {
    for (const [key, held] of this.#clients) if (isGone(held)) this.#clients.delete(key);
    for (const [key, held] of this.#scopes) {
      if (!isGone(held)) continue;
      this.#scopes.delete(key);
      held.value.fetch.close();
    }
  }
}

export function isGeneration(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 1;
}

function keyOf({ connectionId, environmentId, generation }: ScopeName, directory?: string): string {
  return JSON.stringify([connectionId, environmentId, generation, directory]);
}

/** The clients' own type asks for more than they use. */
function asFetch(transport: RemoteTransport): typeof fetch {
  return (input, init) => transport(input, init);
}
