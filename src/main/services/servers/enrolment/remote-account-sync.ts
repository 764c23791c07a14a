import type { AccountServer } from '../../../../domain/servers/account-servers.ts';
import { InFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';
import { SIGN_IN_REQUIRED } from './remote-server-enrollment.ts';

const SCAN_EVERY_MS = 30_000;
const IMPORTS_MAX = 32;

export interface AccountSyncOptions {
  /** The account that is signed in; null without one. */
  readonly identity: () => string | null;
  readonly list: () => Promise<readonly AccountServer[]>;
  /** Whether this computer has the server, or had it and was told to forget it. */
  readonly imported: (identity: string, serverId: string) => boolean;
  readonly listed?: (identity: string, server: AccountServer) => void;
  readonly recoverServer?: (serverId: string) => Promise<unknown>;
  readonly importServer: (serverId: string) => Promise<unknown>;
  /** Told once, until a scan succeeds again. */
  readonly onSignInRequired?: (identity: string) => void;
}

/** Brings the servers of the account to this computer, and keeps them working. */
export class RemoteAccountSync {
  readonly #options: AccountSyncOptions;
  readonly #scans = new InFlight<void>();
  #timer: NodeJS.Timeout | undefined;
  #isStopped = false;
  /** Whom the user was last asked to sign in as again. */
  #reminded: string | null = null;
  /** While the router is away, every scan fails alike. */
  #lastFailure = '';

  constructor(options: AccountSyncOptions) {
    this.#options = options;
  }

  start(): void {
    if (this.#timer || this.#isStopped) return;
    this.#timer = setInterval(() => void this.refresh(), SCAN_EVERY_MS).unref();
    void this.refresh();
  }

  /** One scan; whoever asks meanwhile waits for the same. Never fails. */
  async refresh(): Promise<void> {
    if (this.#isStopped) return;
    await this.#scans.run('scan', () => this.#scan()).catch(error => this.#log(error));
  }

  stop(): void {
    this.#isStopped = true;
    clearInterval(this.#timer);
  }

  async #scan(): Promise<void> {
    const { identity: currentIdentity, list, imported } = this.#options;
    const { listed, recoverServer, importServer } = this.#options;
    const identity = currentIdentity();
    if (identity === null) {
      this.#reminded = null;
      return;
    }
    const isCurrent = () => !this.#isStopped && currentIdentity() === identity;
    const failed = (error: unknown) => {
      this.#log(error);
      if (messageOf(error) !== SIGN_IN_REQUIRED || !isCurrent()) return;
      if (this.#reminded === identity) return;
      this.#reminded = identity;
      this.#options.onSignInRequired?.(identity);
    };

    let servers: readonly AccountServer[];
    try {
      servers = await list();
    } catch (error) {
      failed(error);
      return;
    }
    let imports = 0;
    let isWhole = true;
    for (const server of servers) {
      if (!isCurrent()) return;
      listed?.(identity, server);
      if (imported(identity, server.id)) {
        await recoverServer?.(server.id).catch(error => this.#log(error));
        continue;
      }
      if (imports === IMPORTS_MAX) return;
      imports += 1;
      try {
        await importServer(server.id);
      } catch (error) {
        isWhole = false;
        failed(error);
      }
    }
    if (!isWhole || !isCurrent()) return;
    this.#reminded = null;
    this.#lastFailure = '';
  }

  #log(error: unknown): void {
    const failure = messageOf(error);
    if (failure !== this.#lastFailure) log(`account servers: ${failure}`);
    this.#lastFailure = failure;
  }
}
