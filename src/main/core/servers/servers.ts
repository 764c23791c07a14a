import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import { isTarnCloud } from '../../../domain/servers/server-tasks.ts';
import { singleFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../../services/log/log.ts';
import { ServiceEmitter } from '../../services/log/service-emitter.ts';
import type { SavedServers } from '../../services/servers/connections/saved-servers.ts';
import { OnDemand } from '../on-demand.ts';
import type { RemoteOptions, RemoteServices } from './create-remote.ts';
import { offersServers } from './offers-servers.ts';

/**
 * The user's servers. Nothing is asked of them before the first window stands, and nothing is loaded
 * for a user who has none, neither here nor in the account.
 */
export class Servers extends OnDemand<RemoteServices> {
  /** What the agents on servers tell, whenever they come. */
  readonly events: ServiceEmitter<AgentEvent>;
  readonly #options: Omit<RemoteOptions, 'events'>;
  readonly #saved: () => Promise<SavedServers>;
  #isStarted = false;

  constructor(options: Omit<RemoteOptions, 'events'>) {
    const events = new ServiceEmitter<AgentEvent>();
    const saved = singleFlight(async () => {
      const module = await import('../../services/servers/connections/saved-servers.ts');
      return new module.SavedServers(options.store);
    });
    super(
      async () => {
        const { createRemote } = await import('./create-remote.ts');
        return createRemote({ ...options, events }, await saved());
      },
      remote => remote.close(),
    );
    this.events = events;
    this.#options = options;
    this.#saved = saved;
  }

  /** The first window asks for it: that loads nothing of what works with the servers. */
  async list(): Promise<readonly RemoteConnectionInfo[]> {
    return this.#hasAny() ? (await this.#saved()).list() : [];
  }

  /** The first window stands. */
  start(): void {
    this.#isStarted = true;
    this.signedIn();
  }

  signedIn(): void {
    if (!this.#isStarted || !(this.#hasAny() || offersServers(this.#options.account))) return;
    this.#connect().catch(error => log(`servers: ${messageOf(error)}`));
  }

  /** What belongs to the account ends with its sign-in; the user's own servers stay connected. */
  signedOut(): void {
    const { remoteConnections } = this.running ?? {};
    for (const server of remoteConnections?.list() ?? []) {
      if (isTarnCloud(server) && server.status !== 'disconnected') {
        remoteConnections?.disconnect(server.id);
      }
    }
  }

  async #connect(): Promise<void> {
    const { remoteConnections, accountServers } = await this.load();
    accountServers.sync.start();
    accountServers.sync.refresh();
    await remoteConnections.restore();
    // What a server may use can have changed since it was last here.
    await remoteConnections.restoreRouters();
  }

  #hasAny(): boolean {
    if (this.running) return true;
    const rows = this.#options.store.getSetting('remoteConnections', []);
    return !Array.isArray(rows) || rows.length > 0;
  }
}
