/**
 * Reads from the other computers what the lists and the search of this window show of them. A
 * computer that has fallen asleep keeps what was read last.
 */
import { isDeviceReachable, isHostingDevice } from '../../domain/computers/peers.ts';
import type { RemoteDevice } from '../../domain/computers/remote-control.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { mapValues } from '../../shared/map-values.ts';
import type { AppState } from '../app/app-state.ts';
import type { AppStore } from '../app/app-store.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import { hostPorts } from '../ports/host-ports.ts';
import { createPeerPortClient } from './peer-port-client.ts';
import { EMPTY_PEER_SOURCE, type PeerSource } from './peer-source.ts';

/** What was read less long ago is not read again unless that is forced. */
const PEER_SOURCE_FRESH_MS = 30_000;

export interface PeerSourceClient {
  readonly scheduled: Pick<AppPorts['scheduled'], 'list' | 'update' | 'remove' | 'runNow'>;
  readonly remote: Pick<
    AppPorts['remote'],
    'list' | 'jobs' | 'setJobEnabled' | 'runJob' | 'removeJob'
  >;
  readonly agent: Pick<AppPorts['agent'], 'search'>;
  dispose(): void;
}

export type PeerSourceClients = (deviceId: string) => PeerSourceClient;

interface Scope {
  readonly deviceId: string;
  readonly client: PeerSourceClient;
  pending: Promise<void> | null;
  /** When the last reading has ended. */
  readAt: number | null;
}

/** No code is ever asked for: what wants one fails. */
export function peerSourceClients(remoteControl: AppPorts['remoteControl']): PeerSourceClients {
  return deviceId => {
    const { api, dispose } = createPeerPortClient(remoteControl, deviceId);
    const { scheduled, remote, agent } = hostPorts(api);
    return { scheduled, remote, agent, dispose };
  };
}

export class PeerSources {
  readonly #store: AppStore;
  readonly #scopes = new Map<string, Scope>();
  readonly #unsubscribe: () => void;
  #clients: PeerSourceClients | null = null;
  #identity: string;
  #newestSearch = 0;
  #closed = false;

  constructor(store: AppStore) {
    this.#store = store;
    this.#identity = identityOf(store.get());
    this.#unsubscribe = store.select(reconciled, () => this.#reconcile(), sameParts);
  }

  /** Until then nothing is read: the application of another computer reads from no third one. */
  install(clients: PeerSourceClients): void {
    if (this.#closed || clients === this.#clients) return;
    this.#clients = clients;
    this.#clear();
  }

  client(deviceId: string): PeerSourceClient {
    return this.#scope(deviceId).client;
  }

  /** Never fails: what can't be read stays as it was. */
  async refresh(force = false): Promise<void> {
    await this.#eachAvailable(scope => {
      const isFresh = scope.readAt !== null && Date.now() - scope.readAt < PEER_SOURCE_FRESH_MS;
      if (!scope.pending && (force || !isFresh)) {
        scope.pending = this.#read(scope).finally(() => {
          scope.pending = null;
        });
      }
      return scope.pending;
    });
  }

  /** Never fails; an empty query takes away what was found before. */
  async search(text: string): Promise<void> {
    this.#newestSearch += 1;
    const own = this.#newestSearch;
    const query = text.trim();
    this.#patch(sources => mapValues(sources, source => ({ ...source, hits: [] })));
    if (query === '') return;
    await this.#eachAvailable(async scope => {
      const hits = await scope.client.agent.search(query);
      if (own === this.#newestSearch) this.#set(scope, source => ({ ...source, hits }));
    });
  }

  dispose(): void {
    this.#closed = true;
    this.#unsubscribe();
    this.#dropScopes();
  }

  async #eachAvailable(work: (scope: Scope) => Promise<void> | null): Promise<void> {
    if (this.#closed || !this.#clients) return;
    const state = this.#store.get();
    const available = state.peers.state.devices.filter(
      device => isDeviceReachable(device) && isEligible(device, state),
    );
    await Promise.allSettled(available.map(async ({ id }) => work(this.#scope(id))));
  }

  #scope(deviceId: string): Scope {
    const known = this.#scopes.get(deviceId);
    if (known) return known;
    const state = this.#store.get();
    const device = state.peers.state.devices.find(({ id }) => id === deviceId);
    if (this.#closed || !this.#clients || !device || !isEligible(device, state)) {
      throw new VerdalError('remote-control-peer-unreachable');
    }
    const scope = { deviceId, client: this.#clients(deviceId), pending: null, readAt: null };
    this.#scopes.set(deviceId, scope);
    return scope;
  }

  async #read(scope: Scope): Promise<void> {
    const { scheduled, remote } = scope.client;
    const [tasks, servers] = await Promise.all([
      scheduled.list().catch(() => null),
      remote.list().catch(() => null),
    ]);
    const shown = servers ?? this.#store.get().sources[scope.deviceId]?.servers ?? [];
    const read = await Promise.all(
      shown
        .filter(({ status }) => status === 'connected')
        .map(async ({ id }) => [id, await remote.jobs(id).catch(() => null)] as const),
    );
    const jobsOf = new Map(read);
    this.#set(scope, source => ({
      ...source,
      tasks: tasks ?? source.tasks,
      servers: shown,
      jobs: shown.flatMap(
        ({ id }) =>
          jobsOf.get(id)?.map(job => ({ connectionId: id, job })) ??
          source.jobs.filter(({ connectionId }) => connectionId === id),
      ),
    }));
    scope.readAt = Date.now();
  }

  /** Nothing when the computer was dropped in the meantime. */
  #set(scope: Scope, change: (source: PeerSource) => PeerSource): void {
    const { deviceId } = scope;
    if (this.#scopes.get(deviceId) !== scope) return;
    this.#patch(sources => ({
      ...sources,
      [deviceId]: change(sources[deviceId] ?? EMPTY_PEER_SOURCE),
    }));
  }

  #reconcile(): void {
    const state = this.#store.get();
    const identity = identityOf(state);
    if (identity !== this.#identity) {
      this.#identity = identity;
      this.#clear();
      return;
    }
    const eligible = new Set(
      state.peers.state.devices.filter(device => isEligible(device, state)).map(({ id }) => id),
    );
    this.#dropScopes(id => !eligible.has(id));
    const kept = Object.entries(state.sources).filter(([id]) => eligible.has(id));
    if (kept.length < Object.keys(state.sources).length) {
      this.#patch(() => Object.fromEntries(kept));
    }
  }

  #clear(): void {
    this.#newestSearch += 1;
    this.#dropScopes();
    this.#patch(sources => (Object.keys(sources).length === 0 ? sources : {}));
  }

  #dropScopes(isDropped: (deviceId: string) => boolean = () => true): void {
    for (const [id, { client }] of [...this.#scopes]) {
      if (!isDropped(id)) continue;
      this.#scopes.delete(id);
      client.dispose();
    }
  }

  #patch(change: (sources: AppState['sources']) => AppState['sources']): void {
    this.#store.patch(({ sources }) => ({ sources: change(sources) }));
  }
}

/** Whether its application may be driven from here, now or when it is back. */
function isEligible(device: RemoteDevice, { peers }: AppState): boolean {
  return (
    peers.state.status === 'active' &&
    !device.self &&
    isHostingDevice(device) &&
    peers.views[device.id]?.level === 'drive'
  );
}

/** What was read for one account, or from this device, is nothing for another. */
function identityOf({ settings, auth, peers }: AppState): string {
  const email = auth.kind === 'signed-in' ? auth.user.email : '';
  return JSON.stringify([settings.routerUrl, email, peers.state.status, peers.state.device?.id]);
}

function reconciled({ settings, auth, peers, sources }: AppState): readonly unknown[] {
  return [settings.routerUrl, auth, peers.state, peers.views, sources];
}

function sameParts(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.every((part, at) => Object.is(part, other[at]));
}
