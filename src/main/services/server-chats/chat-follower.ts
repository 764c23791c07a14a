import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import type { RemoteConnections } from '../servers/connections/remote-connections.ts';
import type { RemoteAgentAuthority } from './agent-authority.ts';
import type { RemoteAgentJournal } from './agent-journal.ts';

const POLL_MS = 5000;
/** The chats that the user looked at last: they are kept up to date. */
const RECENT_RECONCILES = 4;
const IDLE_WATCH_MS = 10 * 60_000;
const ACTIVE_READ_MS = 15_000;
const RECENT_READ_MS = 60_000;

export interface ChatFollowerServices {
  readonly state: Pick<RemoteAgentJournal, 'bindings'>;
  readonly connections: Pick<RemoteConnections, 'get' | 'subscribe'>;
  readonly authority: Pick<RemoteAgentAuthority, 'retainConnections'>;
  readonly observation: {
    /** The one that was watched last comes last. */
    readonly wanted: ReadonlySet<string>;
    since(chatId: string): number;
    watch(chatId: string): void;
    unwatch(chatId: string): void;
    queueRefresh(chatId: string): void;
    retainConnections(connected: ReadonlySet<string>): void;
  };
  readonly snapshots: { lastRead(chatId: string): number };
  readonly outbox: {
    chatIds(): readonly string[];
    refresh(chatId: string): Promise<unknown>;
  };
  /** `back`: the servers that have just been connected. */
  retryDeletes(back?: ReadonlySet<string>): void;
  /** Messages that wait for their project. */
  drainWaiting(): void;
  busy(chatId: string): boolean;
}

/**
 * Decides which chats are followed, and looks after them from time to time: a stream can miss
 * something, and what waits for a server needs somebody who asks again.
 */
export class ServerChatFollower {
  readonly #services: ChatFollowerServices;
  readonly #poll: NodeJS.Timeout;
  readonly #unsubscribe: () => void;
  #connected: ReadonlySet<string> = new Set();

  constructor(services: ChatFollowerServices) {
    this.#services = services;
    this.#poll = setInterval(() => this.poll(), POLL_MS).unref();
    this.#unsubscribe = services.connections.subscribe(servers => this.serversChanged(servers));
  }

  close(): void {
    this.#unsubscribe();
    clearInterval(this.#poll);
  }

  poll(now = Date.now()): void {
    const { state, observation, snapshots, outbox, busy } = this.#services;
    this.#services.retryDeletes();
    this.#services.drainWaiting();
    const queued = new Set(outbox.chatIds());
    const recent = new Set([...observation.wanted].slice(-RECENT_RECONCILES));
    const isActive = (chatId: string) => queued.has(chatId) || busy(chatId);
    for (const chatId of [...observation.wanted]) {
      const isOld = now - observation.since(chatId) > IDLE_WATCH_MS;
      if (isOld && !recent.has(chatId) && !isActive(chatId)) observation.unwatch(chatId);
    }
    for (const [chatId] of state.bindings) {
      if (busy(chatId) && !observation.wanted.has(chatId)) this.#watch(chatId);
    }
    for (const chatId of new Set([...observation.wanted, ...queued])) {
      if (isActive(chatId) || recent.has(chatId)) {
        const age = now - snapshots.lastRead(chatId);
        if (age > (isActive(chatId) ? ACTIVE_READ_MS : RECENT_READ_MS)) {
          observation.queueRefresh(chatId);
        }
      }
      // A failure shows in nothing but the queue, which stays as it was.
      if (this.#hasOutbox(chatId)) outbox.refresh(chatId).catch(() => {});
    }
  }

  serversChanged(servers: readonly Pick<RemoteConnectionInfo, 'id' | 'status'>[]): void {
    const { state, authority, observation } = this.#services;
    const connected = servers.filter(({ status }) => status === 'connected');
    const ready = new Set(connected.map(({ id }) => id));
    const back = new Set([...ready].filter(id => !this.#connected.has(id)));
    this.#connected = ready;
    authority.retainConnections(ready);
    observation.retainConnections(ready);
    const followed = [...observation.wanted].filter(chatId => {
      const connectionId = state.bindings.get(chatId)?.connectionId;
      return connectionId !== undefined && ready.has(connectionId);
    });
    for (const chatId of followed) this.#watch(chatId);
    if (back.size > 0) this.#services.retryDeletes(back);
  }

  /** One that can't be worked on now is tried again when its server changes. */
  #watch(chatId: string): void {
    try {
      this.#services.observation.watch(chatId);
    } catch {}
  }

  #hasOutbox(chatId: string): boolean {
    const { state, connections } = this.#services;
    const binding = state.bindings.get(chatId);
    if (!binding || binding.environmentId === null) return false;
    try {
      return connections.get(binding.connectionId).status === 'connected';
    } catch {
      return false;
    }
  }
}
