/** Which folders of a server a task or a setting may name: what is there belongs to others, too. */
import type { RemoteConnectionInfo } from '../../../../domain/servers/remote-connections.ts';
import {
  DIRECT_PROJECTS_DIRECTORY,
  MANAGED_WORKSPACE_DIRECTORY,
} from '../../../../domain/servers/server-tasks.ts';

const REFRESH_INTERVAL_MS = 10_000;

export interface RemoteDirectoryAuthorityOptions {
  readonly connection: (connectionId: string) => Pick<RemoteConnectionInfo, 'kind' | 'status'>;
  /** Asks the server for its projects. */
  readonly refresh: (connectionId: string) => Promise<unknown>;
  /** Whether the folder belongs to a project or a chat that this computer knows. */
  readonly known: (connectionId: string, directory: string) => boolean;
  readonly now?: () => number;
}

interface Refresh {
  readonly done: Promise<void>;
  finishedAt?: number;
}

export class RemoteDirectoryAuthority {
  readonly #options: RemoteDirectoryAuthorityOptions;
  readonly #now: () => number;
  readonly #refreshes = new Map<string, Refresh>();

  constructor(options: RemoteDirectoryAuthorityOptions) {
    this.#options = options;
    this.#now = options.now ?? Date.now;
  }

  async authorized(connectionId: string, directory: string): Promise<boolean> {
    const { connection, known } = this.#options;
    const { kind, status } = connection(connectionId);
    const root = kind === 'opencode' ? DIRECT_PROJECTS_DIRECTORY : MANAGED_WORKSPACE_DIRECTORY;
    if (['/', root].includes(directory) || known(connectionId, directory)) return true;
    if (status !== 'connected') return false;
    await this.#refresh(connectionId);
    return known(connectionId, directory);
  }

  forget(connectionId: string): void {
    this.#refreshes.delete(connectionId);
  }

  #refresh(connectionId: string): Promise<void> {
    const last = this.#refreshes.get(connectionId);
    const { finishedAt } = last ?? {};
    const isRecent = finishedAt === undefined || this.#now() - finishedAt < REFRESH_INTERVAL_MS;
    if (last && isRecent) return last.done;
    const finished = () => {
      refresh.finishedAt = this.#now();
    };
    // What a server doesn't tell is not known, and that is the answer.
    const done = this.#options.refresh(connectionId).then(finished, finished);
    const refresh: Refresh = { done };
    this.#refreshes.set(connectionId, refresh);
    return done;
  }
}
