/** The servers as the profile keeps them, and those that were there once. */
import { randomBytes } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  type ConnectionMetadata,
  connectionMetadataSchema,
  type NameSource,
  type RemoteConnectionInfo,
} from '../../../../domain/servers/remote-connections.ts';
import { executionTargetOf } from '../../../../domain/tasks/task-settings.ts';
import type { Listener } from '../../../../shared/emitter.ts';
import { equal, isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import { ServiceEmitter } from '../../log/service-emitter.ts';
import type { Store } from '../../store/store.ts';
import { readStoredRows } from '../../store/stored-rows.ts';
import {
  type ConnectionIdentity,
  identitySchema,
  sameConnectionIdentity,
} from './connection-identity.ts';

const SERVERS_MAX = 32;
const IDENTITY_LIMIT = 256;
const SERVERS = 'remoteConnections';
const NAME_SOURCES = 'remoteConnectionNameSources';
const IDENTITIES = 'remoteConnectionIdentities';
const OFF = 'remoteConnectionsOff';
/** Kept by earlier versions. */
const CLEANUP = 'remoteControlCleanup';

const storedEntrySchema = z
  .strictObject({
    metadata: connectionMetadataSchema,
    /** Sealed by the keyring. */
    credential: z.string().max(128 * 1024),
  })
  .readonly();
const nameSourcesSchema = z.record(z.string(), z.enum(['automatic', 'custom']));
const offSchema = z.array(z.string().max(128)).max(1000);

export interface SavedServer {
  readonly metadata: ConnectionMetadata;
  readonly credential: string;
  readonly nameSource: NameSource | undefined;
}

interface Records {
  readonly servers: ReadonlyMap<string, SavedServer>;
  readonly identities: ReadonlyMap<string, ConnectionIdentity>;
}

export class SavedServers {
  readonly #store: Store;
  readonly #changes = new ServiceEmitter<readonly RemoteConnectionInfo[]>();
  #records: Records;
  #off: ReadonlySet<string>;
  #written = '';

  constructor(store: Store) {
    this.#store = store;
    const { servers, off } = readServers(store);
    this.#records = { servers, identities: readIdentities(store, servers) };
    this.#off = off;
    const known = [...this.#records.identities.values()];
    if (!equal(store.getSetting(IDENTITIES, []), known)) store.setSetting(IDENTITIES, known);
  }

  subscribe(listener: Listener<readonly RemoteConnectionInfo[]>): () => void {
    return this.#changes.subscribe(listener);
  }

  list(): readonly RemoteConnectionInfo[] {
    return [...this.#records.servers.values()].map(infoOf);
  }

  has(id: string): boolean {
    return this.#records.servers.has(id);
  }

  get(id: string): SavedServer {
    const server = this.#records.servers.get(id);
    if (!server) throw new VerdalError('unknown-remote-connection');
    return server;
  }

  info(id: string): RemoteConnectionInfo {
    return infoOf(this.get(id));
  }

  isFull(): boolean {
    return this.#records.servers.size >= SERVERS_MAX;
  }

  /** Those that were saved before identities were remembered. */
  unidentified(): readonly SavedServer[] {
    const { servers, identities } = this.#records;
    return [...servers.values()].filter(
      ({ metadata }) => metadata.kind !== 'cloud' && !identities.has(metadata.id),
    );
  }

  /** Gives the new server its id: the old one when it was there before. */
  add(
    server: Omit<SavedServer, 'metadata'> & { readonly metadata: Omit<ConnectionMetadata, 'id'> },
    identity: ConnectionIdentity | null,
  ): string {
    if (this.isFull()) throw new VerdalError('remote-connection-limit');
    const id = (identity && this.#earlierId(identity)) ?? newConnectionId();
    this.#commit({
      servers: new Map(this.#records.servers).set(id, {
        ...server,
        metadata: { id, ...server.metadata },
      }),
      identities: this.#remembering(identity && { ...identity, id }),
    });
    return id;
  }

  /** Merges the fields into what is saved of the server. */
  patch(id: string, fields: Partial<ConnectionMetadata>): void {
    const server = this.get(id);
    this.replace({ ...server, metadata: { ...server.metadata, ...fields } });
  }

  replace(server: SavedServer, identity: ConnectionIdentity | null = null): void {
    this.get(server.metadata.id);
    this.#commit({
      servers: new Map(this.#records.servers).set(server.metadata.id, server),
      identities: this.#remembering(identity),
    });
  }

  identify(identity: ConnectionIdentity): void {
    this.#commit({ ...this.#records, identities: this.#remembering(identity) });
  }

  remove(id: string): void {
    const servers = new Map(this.#records.servers);
    servers.delete(id);
    const identities = new Map(this.#records.identities);
    const identity = identities.get(id);
    if (identity) identities.set(id, { ...identity, forgottenAt: Date.now() });
    const written = this.#store.atomic(() => {
      this.switchOff(id, false);
      const rows = this.#store.getSetting(CLEANUP, null);
      if (Array.isArray(rows)) {
        const others = rows.filter(row => !isRecord(row) || row.connectionId !== id);
        if (others.length < rows.length) this.#store.setSetting(CLEANUP, others);
      }
      return this.#write({ servers, identities });
    });
    this.#show({ servers, identities }, written);
  }

  /** Whether the user wants the server to stay disconnected. */
  isOff(id: string): boolean {
    return this.#off.has(id);
  }

  switchOff(id: string, isOff: boolean): void {
    if (this.#off.has(id) === isOff) return;
    const off = new Set(this.#off);
    if (isOff) off.add(id);
    else off.delete(id);
    this.#store.setSetting(OFF, [...off]);
    this.#off = off;
  }

  /** What couldn't be written doesn't count. */
  #commit(records: Records): void {
    const written = this.#store.atomic(() => this.#write(records));
    this.#show(records, written);
  }

  #show(records: Records, written: string): void {
    this.#records = records;
    this.#written = written;
    this.#changes.emit(this.list());
  }

  /** The status is left out, as nobody trusts it after a start: it changes often, the rest seldom. */
  #write({ servers, identities }: Records): string {
    const saved = [...servers.values()];
    const rows = saved.map(({ metadata, credential }) => ({
      metadata: { ...metadata, status: 'disconnected', error: null },
      credential,
    }));
    const nameSources = Object.fromEntries(
      saved.flatMap(({ metadata, nameSource }) => (nameSource ? [[metadata.id, nameSource]] : [])),
    );
    const known = [...identities.values()];
    const text = JSON.stringify([rows, nameSources, known]);
    if (text === this.#written) return text;
    this.#store.setSetting(IDENTITIES, known);
    this.#store.setSetting(SERVERS, rows);
    this.#store.setSetting(NAME_SOURCES, nameSources);
    return text;
  }

  #earlierId(identity: ConnectionIdentity): string | undefined {
    const { servers, identities } = this.#records;
    const earlier = [...identities.values()]
      .filter(known => !servers.has(known.id) && sameConnectionIdentity(known, identity))
      .sort((a, b) => (b.forgottenAt ?? 0) - (a.forgottenAt ?? 0));
    return earlier[0]?.id;
  }

  /** Drops what was forgotten first when there is no room, unless something still belongs to it. */
  #remembering(identity: ConnectionIdentity | null): ReadonlyMap<string, ConnectionIdentity> {
    const identities = new Map(this.#records.identities);
    if (!identity) return identities;
    identities.set(identity.id, identity);
    if (identities.size <= IDENTITY_LIMIT) return identities;
    const referenced = referencedServers(this.#store);
    const droppable = [...identities.values()]
      .filter(({ id }) => id !== identity.id && !this.has(id) && !referenced.has(id))
      .sort((a, b) => (a.forgottenAt ?? 0) - (b.forgottenAt ?? 0));
    for (const { id } of droppable) {
      if (identities.size <= IDENTITY_LIMIT) break;
      identities.delete(id);
    }
    if (identities.size <= IDENTITY_LIMIT) return identities;
    throw new VerdalError('remote-connection-identity-limit');
  }
}

function newConnectionId(): string {
  return randomBytes(12).toString('hex');
}

function infoOf({ metadata, nameSource }: SavedServer): RemoteConnectionInfo {
  return { ...metadata, ...(nameSource && { nameSource }) };
}

function readServers(store: Store) {
  const rows = readStoredRows(store, SERVERS, storedEntrySchema, SERVERS_MAX);
  const nameSources = nameSourcesSchema.safeParse(store.getSetting(NAME_SOURCES, {})).data;
  const servers = new Map<string, SavedServer>();
  for (const { metadata, credential } of rows) {
    const { id } = metadata;
    servers.set(id, {
      metadata: { ...metadata, status: 'disconnected', error: null },
      credential,
      nameSource: ownValue(nameSources, id),
    });
  }
  const off = offSchema.safeParse(store.getSetting(OFF, [])).data ?? [];
  return { servers, off: new Set(off.filter(id => servers.has(id))) };
}

function readIdentities(
  store: Store,
  servers: ReadonlyMap<string, SavedServer>,
): ReadonlyMap<string, ConnectionIdentity> {
  const rows = readStoredRows(store, IDENTITIES, identitySchema, IDENTITY_LIMIT);
  return new Map(
    rows.map(row => {
      const forgottenAt = servers.has(row.id) ? null : (row.forgottenAt ?? Date.now());
      return [row.id, { ...row, forgottenAt }];
    }),
  );
}

/** The servers to which chats and projects of this computer belong, saved or not. */
function referencedServers(store: Store): ReadonlySet<unknown> {
  const rowsOf = (key: string) => Object.values(store.getSetting(key, []) ?? []).filter(isRecord);
  const targets = store.listChats().map(({ settings }) => executionTargetOf(settings));
  return new Set([
    ...rowsOf('remoteProjectHomes').map(({ home, connectionId }) =>
      isRecord(home) ? home.connectionId : connectionId,
    ),
    ...rowsOf('remoteSessionBindings').map(({ connectionId }) => connectionId),
    ...targets.flatMap(target => (target.kind === 'remote' ? [target.connectionId] : [])),
  ]);
}
