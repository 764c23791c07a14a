import type {
  RemoteConnectionInfo,
  RemoteRouterState,
} from '../../../../domain/servers/remote-connections.ts';
import { backoffMs } from '../../../../shared/backoff.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';
import { REFRESHABLE, SERVER_BUSY } from '../connections/collaborators.ts';

const BASE_DELAY_MS = 30_000;
const MAX_DELAY_MS = 60 * 60_000;

/** The account may have a newer password, or certificate, of the server. */
const REDEEM_FAILURES: readonly (string | null)[] = [
  'remote-authentication-rejected',
  'remote-certificate-rejected',
];

export interface RecoveryOptions {
  readonly verify: (connectionId: string) => Promise<RemoteRouterState>;
  readonly provision: (connectionId: string) => Promise<RemoteRouterState>;
  /** Gets the server's password and key from the account anew. */
  readonly redeem: (serverId: string) => Promise<unknown>;
  readonly now?: () => number;
}

interface Retry {
  readonly failures: number;
  /** Milliseconds since the epoch. */
  readonly next: number;
}

/** Brings servers of the account back to work, and asks ever less often for one that won't come. */
export class RemoteServerRecovery {
  readonly #options: RecoveryOptions;
  readonly #retries = new Map<string, Retry>();

  constructor(options: RecoveryOptions) {
    this.#options = options;
  }

  /** Whether the server works with its models. Whoever has ended that on purpose keeps it so. */
  async recover(
    serverId: string,
    wasReady: boolean,
    server: RemoteConnectionInfo | undefined,
  ): Promise<boolean> {
    if (!server) return false;
    const { id, status, error, router } = server;
    const redeem = () => this.#options.redeem(serverId);
    if (status !== 'connected') {
      if (status === 'error' && REDEEM_FAILURES.includes(error)) {
        await this.#attempt(serverId, async () => {
          await redeem();
          return false;
        });
      }
      return false;
    }
    if (router?.status === 'error') return this.#attempt(serverId, () => this.#relink(id));
    if (wasReady || router?.status === 'linked') {
      this.forget(serverId);
      return true;
    }
    // The user is being asked.
    if (router?.status === 'authorizing') return false;
    return this.#attempt(serverId, async () => {
      await redeem();
      return true;
    });
  }

  forget(serverId: string): void {
    this.#retries.delete(serverId);
  }

  async #relink(id: string): Promise<boolean> {
    const { verify, provision } = this.#options;
    try {
      return (await verify(id)).status === 'linked';
    } catch (error) {
      if (!REFRESHABLE.includes(messageOf(error))) throw error;
      return (await provision(id)).status === 'linked';
    }
  }

  async #attempt(serverId: string, action: () => Promise<boolean>): Promise<boolean> {
    const { now = Date.now } = this.#options;
    const { failures, next } = this.#retries.get(serverId) ?? { failures: 0, next: 0 };
    const start = now();
    if (next > start) return false;
    let isBusy = false;
    try {
      if (await action()) {
        this.forget(serverId);
        return true;
      }
    } catch (error) {
      isBusy = messageOf(error) === SERVER_BUSY;
      log(`account server not recovered: ${messageOf(error)}`);
    }
    // A server that is at work will rest before long.
    const later = start + backoffMs(isBusy ? 0 : failures, BASE_DELAY_MS, MAX_DELAY_MS);
    this.#retries.set(serverId, { failures: isBusy ? failures : failures + 1, next: later });
    return false;
  }
}
