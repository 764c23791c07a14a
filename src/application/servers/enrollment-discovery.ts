/**
 * Waits for a server that the user is enrolling: it appears in the account, is brought to this
 * computer, and is found once it is connected and may use the account's models. What the account had
 * before stays as it is.
 */
import type { AuthState } from '../../domain/account/auth-state.ts';
import { portErrorCode, portErrorMessage, VerdalError } from '../../domain/ports/port-errors.ts';
import type { AccountServer } from '../../domain/servers/account-servers.ts';
import { type EnrollmentErrorKind, enrollmentErrorKind } from '../../domain/servers/enrollment.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { normalizeServerAddress } from '../../domain/servers/server-address.ts';
import type { AppStore } from '../app/app-store.ts';
import type { AppPorts } from '../ports/app-ports.ts';

export interface EnrollmentDiscoveryState {
  readonly busy: boolean;
  readonly error: EnrollmentErrorKind | null;
  /** The server that is being added. */
  readonly importing: AccountServer | null;
}

export const IDLE_DISCOVERY: EnrollmentDiscoveryState = {
  busy: false,
  error: null,
  importing: null,
};

export interface EnrollmentWatch {
  refresh(): Promise<void>;
  /** Does nothing after a failure that only the user can end. */
  poll(): Promise<void>;
  stop(): void;
}

type Port = Pick<
  AppPorts['remote'],
  'list' | 'accountServers' | 'importAccountServer' | 'subscribe'
>;

/** What was there when an account began to be watched. */
interface EnrollmentBaseline {
  readonly addresses: ReadonlySet<string>;
  readonly servers: ReadonlySet<string>;
}

/** Null while nobody is signed in. */
export function accountIdentityKey(auth: AuthState): string | null {
  if (auth.kind !== 'signed-in') return null;
  return `${auth.routerUrl}\n${auth.user.email.toLowerCase()}`;
}

export class EnrollmentDiscovery {
  readonly #port: Port;
  readonly #store: AppStore;
  readonly #baselines = new Map<string, Promise<EnrollmentBaseline>>();

  constructor(port: Port, store: AppStore) {
    this.#port = port;
    this.#store = store;
  }

  watch(onState: (state: EnrollmentDiscoveryState) => void, onDone: () => void): EnrollmentWatch {
    let account: AccountWatch | null = null;
    let isFinished = false;

    const finish = () => {
      isFinished = true;
      account?.stop();
      onState(IDLE_DISCOVERY);
      onDone();
    };
    const follow = (key: string | null) => {
      account?.stop();
      account = null;
      if (isFinished) return;
      if (key === null) return onState(IDLE_DISCOVERY);
      account = new AccountWatch({
        port: this.#port,
        isSignedIn: () => this.#identity() === key,
        baseline: () => this.#baseline(key),
        forgetBaseline: () => this.#baselines.delete(key),
        onState,
        onFound: finish,
      });
      void account.refresh();
    };

    const unfollow = this.#store.select(({ auth }) => accountIdentityKey(auth), follow);
    follow(this.#identity());
    return {
      refresh: async () => account?.refresh(),
      poll: async () => account?.poll(),
      stop() {
        unfollow();
        account?.stop();
        account = null;
      },
    };
  }

  #identity(): string | null {
    return accountIdentityKey(this.#store.get().auth);
  }

  #baseline(key: string): Promise<EnrollmentBaseline> {
    const known = this.#baselines.get(key);
    if (known) return known;
    const read = this.#readBaseline();
    this.#baselines.set(key, read);
    read.catch(() => {
      if (this.#baselines.get(key) === read) this.#baselines.delete(key);
    });
    return read;
  }

  async #readBaseline(): Promise<EnrollmentBaseline> {
    const [saved, enrolled] = await Promise.all([this.#port.list(), this.#port.accountServers()]);
    const addresses = [...saved, ...enrolled].map(({ address }) => normalizeServerAddress(address));
    return { addresses: new Set(addresses), servers: new Set(enrolled.map(({ id }) => id)) };
  }
}

interface AccountWatchOptions {
  readonly port: Port;
  /** Whether the account that is watched is still the one in use. */
  readonly isSignedIn: () => boolean;
  readonly baseline: () => Promise<EnrollmentBaseline>;
  readonly forgetBaseline: () => void;
  readonly onState: (state: EnrollmentDiscoveryState) => void;
  readonly onFound: () => void;
}

/** Ends with the sign-in of its account. */
class AccountWatch {
  readonly #options: AccountWatchOptions;
  readonly #unsubscribe: () => void;
  #baseline: EnrollmentBaseline | null = null;
  #isStopped = false;
  #isRunning = false;
  #isBlocked = false;

  constructor(options: AccountWatchOptions) {
    this.#options = options;
    // Another window, or the account's own synchronisation, may be the one that adds it.
    this.#unsubscribe = options.port.subscribe(list => {
      if (this.#isCurrent() && list.some(server => this.#isNew(server))) options.onFound();
    });
  }

  async poll(): Promise<void> {
    if (!this.#isBlocked) await this.refresh();
  }

  async refresh(): Promise<void> {
    if (this.#isRunning || !this.#isCurrent()) return;
    this.#isRunning = true;
    this.#report({ busy: true });
    let error: EnrollmentErrorKind | null = null;
    try {
      await this.#look();
    } catch (failure) {
      error = discoveryErrorKind(failure);
      this.#isBlocked = error === 'signIn' || error === 'unavailable';
    }
    this.#isRunning = false;
    this.#report({ error });
  }

  stop(): void {
    if (this.#isStopped) return;
    this.#isStopped = true;
    this.#unsubscribe();
    // What is still being read may be of the next account.
    if (!this.#baseline) this.#options.forgetBaseline();
  }

  async #look(): Promise<void> {
    const { port, baseline, onFound } = this.#options;
    const before = await baseline();
    if (!this.#isCurrent()) return;
    this.#baseline = before;
    const enrolled = await port.accountServers();
    if (!this.#isCurrent()) return;
    this.#isBlocked = false;
    const saved = await port.list();
    if (!this.#isCurrent()) return;

    const failures: unknown[] = [];
    for (const server of enrolled.filter(({ id }) => !before.servers.has(id))) {
      const address = normalizeServerAddress(server.address);
      const own = saved.find(
        known => isLinkedServer(known) && normalizeServerAddress(known.address) === address,
      );
      if (own && !this.#isNew(own)) continue;
      if (own) return onFound();
      this.#report({ busy: true, importing: server });
      try {
        const added = await port.importAccountServer(server.id);
        if (!this.#isCurrent()) return;
        if (isLinkedServer(added)) return onFound();
        failures.push(new VerdalError('remote-enrollment-import-unconfirmed'));
      } catch (failure) {
        if (!this.#isCurrent()) return;
        failures.push(failure);
      }
    }
    if (failures.length > 0) throw failures[0];
  }

  #isNew(server: RemoteConnectionInfo): boolean {
    const isKnown = this.#baseline?.addresses.has(normalizeServerAddress(server.address)) ?? true;
    return !isKnown && isLinkedServer(server);
  }

  #isCurrent(): boolean {
    return !this.#isStopped && this.#options.isSignedIn();
  }

  #report(state: Partial<EnrollmentDiscoveryState>): void {
    if (this.#isCurrent()) this.#options.onState({ ...IDLE_DISCOVERY, ...state });
  }
}

/** It is connected and may use the models of the account. */
function isLinkedServer({ status, router }: RemoteConnectionInfo): boolean {
  return status === 'connected' && router?.status === 'linked';
}

function discoveryErrorKind(error: unknown): EnrollmentErrorKind {
  if (!(error instanceof Error)) return 'generic';
  const message = portErrorMessage(error).replace(/^invalid call:\s*/, '');
  return enrollmentErrorKind(portErrorCode(error) ?? message.split(': ', 1).join());
}
