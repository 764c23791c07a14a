/**
 * Brings what happens on the user's servers by itself into the list of chats: the runs of jobs, and what
 * other devices begin there. Each server is asked every now and then.
 */
import type { RemoteConnectionInfo } from '../../../../../domain/servers/remote-connections.ts';
import type { RemoteConnections } from '../../connections/remote-connections.ts';
import { JobRunChats, type JobRunServices } from './job-run-chats.ts';
import type { Look } from './look.ts';
import { type OtherSessionServices, OtherSessions } from './other-sessions.ts';

const POLL_MS = 30_000;
const SERVERS_MAX = 32;

export type RunDiscoveryServices = JobRunServices &
  OtherSessionServices & { readonly connections: Pick<RemoteConnections, 'list' | 'subscribe'> };

export class RunDiscovery {
  readonly #connections: RunDiscoveryServices['connections'];
  readonly #runs: JobRunChats;
  readonly #sessions: OtherSessions;
  /** How often each server was found to be away. */
  readonly #absences = new Map<string, number>();
  readonly #running = new Map<string, Promise<void>>();
  #isStopped = false;
  #timer: NodeJS.Timeout | undefined;
  #unsubscribe = () => {};

  constructor(services: RunDiscoveryServices) {
    this.#connections = services.connections;
    this.#runs = new JobRunChats(services);
    this.#sessions = new OtherSessions(services);
  }

  start(): void {
    if (this.#timer || this.#isStopped) return;
    this.#timer = setInterval(() => void this.refresh(), POLL_MS).unref();
    this.#unsubscribe = this.#connections.subscribe(servers => {
      for (const { id, status } of servers) {
        const absences = this.#absences.get(id);
        if (status === 'connected' || absences === undefined) continue;
        this.#absences.set(id, absences + 1);
      }
      void this.refresh();
    });
    void this.refresh();
  }

  stop(): void {
    this.#isStopped = true;
    clearInterval(this.#timer);
    this.#unsubscribe();
  }

  async refresh(): Promise<void> {
    if (this.#isStopped) return;
    const connected = this.#connections.list().filter(({ status }) => status === 'connected');
    await Promise.all(
      connected
        .slice(0, SERVERS_MAX)
        .flatMap(server => [
          this.#follow(`runs ${server.id}`, server, this.#runs.look),
          ...(server.kind === 'opencode'
            ? [this.#follow(`sessions ${server.id}`, server, this.#sessions.look)]
            : []),
        ]),
    );
  }

  /** Whoever asks while a look is under way joins it. */
  #follow(key: string, server: RemoteConnectionInfo, look: Look): Promise<void> {
    const running = this.#running.get(key);
    if (running) return running;
    const { id } = server;
    const absences = this.#absences.get(id) ?? 0;
    this.#absences.set(id, absences);
    const isSame = () => this.#absences.get(id) === absences;
    const isThere = () =>
      !this.#isStopped &&
      this.#connections.list().some(other => other.id === id && other.status === 'connected');
    const looking = look(server, () => isSame() && isThere())
      // The next look tries again.
      .catch(() => {})
      .then(() => {
        this.#running.delete(key);
        if (!isSame() && isThere()) void this.refresh();
      });
    this.#running.set(key, looking);
    return looking;
  }
}
