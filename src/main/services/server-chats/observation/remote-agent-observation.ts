/** Follows what servers tell of the chats that the user looks at or that work. */
import { isRecord } from '../../../../shared/unknown-values.ts';
import { followEvents } from '../../opencode/runtime/follow-events.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import { remoteScopeKey } from '../agent-bindings.ts';
import type { RemoteBinding } from '../journal-records.ts';

const WATCHED_CHATS_MAX = 64;
const STREAMS_MAX = 32;
const REFRESH_DELAY_MS = 250;
/** The engine works on in the folder with a new instance, and ends the streams of the old one. */
const DISPOSED = 'server.instance.disposed';

export interface ObservationServices {
  readonly connections: Pick<RemoteConnections, 'clients'>;
  /** Whether the service has ended. */
  closed(): boolean;
  busy(chatId: string): boolean;
  /** Fails for a chat that can't be worked on. */
  binding(chatId: string): RemoteBinding;
  /** Without a check. */
  lookup(chatId: string): RemoteBinding | undefined;
  /** Of the wanted chats those that share the scope of the binding. */
  bindingsInScope(binding: RemoteBinding, wanted: ReadonlySet<string>): readonly RemoteBinding[];
  event(chatId: string, event: unknown): void;
  /** The chat is no longer followed. */
  retired(chatId: string): void;
  refresh(chatId: string): void;
}

interface Stream {
  readonly connectionId: string;
  readonly abort: AbortController;
}

export class RemoteAgentObservation {
  readonly #services: ObservationServices;
  /** The one that was watched last comes last. */
  readonly #wanted = new Set<string>();
  readonly #since = new Map<string, number>();
  /** By their scope, whose chats share them. */
  readonly #streams = new Map<string, Stream>();
  readonly #refreshes = new Map<string, NodeJS.Timeout>();

  constructor(services: ObservationServices) {
    this.#services = services;
  }

  /** The chats that are watched, the one that was watched last at the end. */
  get wanted(): ReadonlySet<string> {
    return this.#wanted;
  }

  /** When the chat was last watched or remembered; 0 for never. */
  since(chatId: string): number {
    return this.#since.get(chatId) ?? 0;
  }

  /** Fails when the chat can't be worked on; it is watched all the same, as soon as it can. */
  watch(chatId: string): void {
    this.#wanted.delete(chatId);
    this.remember(chatId);
    for (const idle of this.#idleBeside(chatId)) {
      if (this.#wanted.size <= WATCHED_CHATS_MAX) break;
      this.unwatch(idle);
    }
    if (this.#services.closed()) return;
    const binding = this.#services.binding(chatId);
    const scope = remoteScopeKey(binding);
    this.#closeUnneeded();
    if (this.#streams.has(scope)) return;
    if (this.#streams.size >= STREAMS_MAX) {
      const [idle] = this.#idleBeside(chatId);
      if (idle !== undefined) this.unwatch(idle);
    }
    // Without a stream the chat is read from time to time.
    if (this.#streams.size >= STREAMS_MAX) return;
    const abort = new AbortController();
    this.#streams.set(scope, { connectionId: binding.connectionId, abort });
    void this.#follow(binding, abort.signal);
  }

  /** Counts the chat as watched, without asking its server yet. */
  remember(chatId: string): void {
    this.#wanted.add(chatId);
    this.#since.set(chatId, Date.now());
  }

  unwatch(chatId: string): void {
    this.#wanted.delete(chatId);
    this.#since.delete(chatId);
    this.cancelRefresh(chatId);
    this.#services.retired(chatId);
    this.#closeUnneeded();
  }

  /** Reads the chat soon: once, however often it is asked for until then. */
  queueRefresh(chatId: string): void {
    if (this.#services.closed() || this.#refreshes.has(chatId)) return;
    const timer = setTimeout(() => {
      this.#refreshes.delete(chatId);
      if (!this.#services.closed()) this.#services.refresh(chatId);
    }, REFRESH_DELAY_MS);
    this.#refreshes.set(chatId, timer.unref());
  }

  cancelRefresh(chatId: string): void {
    clearTimeout(this.#refreshes.get(chatId));
    this.#refreshes.delete(chatId);
  }

  /** The other servers are no longer connected. */
  retainConnections(connected: ReadonlySet<string>): void {
    this.#closeStreams(({ connectionId }) => !connected.has(connectionId));
  }

  close(): void {
    this.#closeStreams(() => true);
    for (const chatId of [...this.#refreshes.keys()]) this.cancelRefresh(chatId);
    for (const chatId of [...this.#wanted]) this.unwatch(chatId);
  }

  #idleBeside(chatId: string): readonly string[] {
    return [...this.#wanted].filter(id => id !== chatId && !this.#services.busy(id));
  }

  #closeUnneeded(): void {
    const bindings = [...this.#wanted].flatMap(id => this.#services.lookup(id) ?? []);
    const needed = new Set(bindings.map(remoteScopeKey));
    this.#closeStreams((_, scope) => !needed.has(scope));
  }

  #closeStreams(isOver: (stream: Stream, scope: string) => boolean): void {
    for (const [scope, stream] of this.#streams) {
      if (!isOver(stream, scope)) continue;
      this.#streams.delete(scope);
      stream.abort.abort();
    }
  }

  #follow(binding: RemoteBinding, signal: AbortSignal): Promise<void> {
    const { connectionId, directory, environmentId, generation } = binding;
    const scope: [id?: string, generation?: number] =
      environmentId === null ? [] : [environmentId, generation];
    let isNew = true;
    return followEvents<unknown>(
      {
        signal,
        isOver: () => signal.aborted,
        open: async options => {
          isNew = true;
          const { v2 } = await this.#services.connections.clients(
            connectionId,
            directory,
            ...scope,
          );
          return v2.event.subscribe({ directory }, options);
        },
        take: event => {
          const chats = this.#services.bindingsInScope(binding, this.#wanted);
          // Nobody knows what happened while there was no stream.
          if (isNew) for (const { chatId } of chats) this.queueRefresh(chatId);
          isNew = false;
          for (const { chatId } of chats) this.#tell(chatId, event);
          // New settings, which the first message often brings: its answer begins within a moment.
          return isRecord(event) && event.type === DISPOSED ? 'last' : true;
        },
      },
      0,
    );
  }

  #tell(chatId: string, event: unknown): void {
    if (!this.#wanted.has(chatId)) return;
    try {
      this.#services.event(chatId, event);
    } catch {
      // What the event could not bring, the next look at the server does.
      this.queueRefresh(chatId);
    }
  }
}
