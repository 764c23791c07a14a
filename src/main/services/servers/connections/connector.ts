/**
 * Connects servers and keeps them connected. Of several attempts for one server only the newest may
 * say how it went, and none may once the server was disconnected.
 */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteConnectionInfo } from '../../../../domain/servers/remote-connections.ts';
import { isTarnCloud } from '../../../../domain/servers/server-tasks.ts';
import { backoffMs } from '../../../../shared/backoff.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';
import { OPENCODE_VERSION } from '../../opencode/engine-version.ts';
import { checkPassword, connectionError, readHealth } from './check-server.ts';
import { assertGrantWindow, CLOUD_RENEWAL_LEAD_MS } from './cloud-grants.ts';
import type { RenewCloudGrant } from './collaborators.ts';
import type { SavedServers } from './saved-servers.ts';
import type { ServerAccess } from './server-access.ts';
import type { ServerCredentials } from './server-credentials.ts';

const RECONNECT_MS = 5000;
const RECONNECT_MAX_MS = 120_000;
const LOOK_AGAIN_MS = 15_000;
/** A busy server may take long over an answer, and its user goes on working with it meanwhile. */
const LOOK_MS = 30_000;

interface Retry {
  readonly timer: NodeJS.Timeout | undefined;
  readonly attempts: number;
}

export interface ConnectorOptions {
  readonly saved: SavedServers;
  readonly credentials: ServerCredentials;
  readonly access: ServerAccess;
  /** A server that is connected directly may have to be linked to the router again. */
  readonly onConnected: (server: RemoteConnectionInfo) => void;
}

export class Connector {
  readonly #options: ConnectorOptions;
  readonly #attempts = new Map<string, object>();
  readonly #retries = new Map<string, Retry>();
  readonly #renewals = new Map<string, NodeJS.Timeout>();
  /** The connected servers that are asked at this moment whether they are still there. */
  readonly #asked = new Set<string>();
  readonly #looks: NodeJS.Timeout;
  #renewGrant: RenewCloudGrant | undefined;
  #isClosed = false;

  constructor(options: ConnectorOptions) {
    this.#options = options;
    this.#looks = setInterval(() => this.#lookAgain(), LOOK_AGAIN_MS).unref();
  }

  setCloudRenewal(renew: RenewCloudGrant): void {
    this.#renewGrant = renew;
  }

  assertOpen(): void {
    if (this.#isClosed) throw new VerdalError('remote-operation-cancelled');
  }

  /** One attempt. Whatever fails shows in the status. */
  async connect(id: string): Promise<RemoteConnectionInfo> {
    this.assertOpen();
    const { saved, access } = this.#options;
    saved.get(id);
    const attempt = {};
    const isCurrent = () => this.#attempts.get(id) === attempt;
    this.#attempts.set(id, attempt);
    this.#stopRenewal(id);
    access.begin(id);
    saved.patch(id, { status: 'connecting', error: null });
    try {
      await this.#check(id, isCurrent);
    } catch (error) {
      if (isCurrent()) this.#failed(id, error);
    } finally {
      if (isCurrent()) this.#attempts.delete(id);
    }
    return saved.info(id);
  }

  /** Goes on trying while the server can't be reached. */
  async autoConnect(id: string): Promise<RemoteConnectionInfo> {
    const server = await this.connect(id);
    if (server.error === 'remote-connection-failed') this.retryLater(id);
    if (server.status === 'connected') this.#stopRetry(id);
    return server;
  }

  async restore(): Promise<void> {
    const { saved } = this.#options;
    const wanted = saved.list().filter(({ id }) => !saved.isOff(id) && this.#isIdle(id));
    await Promise.allSettled(wanted.map(({ id }) => this.autoConnect(id)));
  }

  async connectByUser(id: string): Promise<RemoteConnectionInfo> {
    const { saved } = this.#options;
    saved.get(id);
    saved.switchOff(id, false);
    return this.autoConnect(id);
  }

  disconnectByUser(id: string): void {
    const { saved } = this.#options;
    saved.get(id);
    saved.switchOff(id, true);
    this.disconnect(id);
  }

  disconnect(id: string): void {
    const { saved, access } = this.#options;
    saved.get(id);
    this.#attempts.delete(id);
    access.detach(id);
    this.#stopRenewal(id);
    this.#stopRetry(id);
    saved.patch(id, { status: 'disconnected', error: null });
  }

  close(): void {
    this.#isClosed = true;
    clearInterval(this.#looks);
    this.#attempts.clear();
    for (const id of [...this.#retries.keys()]) this.#stopRetry(id);
    for (const id of [...this.#renewals.keys()]) this.#stopRenewal(id);
  }

  async #check(id: string, isCurrent: () => boolean): Promise<void> {
    const { saved, access, onConnected } = this.#options;
    const { kind } = saved.get(id).metadata;
    if (kind === 'cloud' && !(await this.#freshGrant(id, isCurrent))) return;
    const scope = await access.scope({ connectionId: id });
    const health = await readHealth(scope, kind);
    if (!isCurrent()) return;
    if (health.version !== OPENCODE_VERSION) {
      const error = 'remote-version-mismatch';
      saved.patch(id, { status: 'incompatible', version: health.version, error });
      return;
    }
    const withoutPassword = await access.withoutPassword(id);
    try {
      await checkPassword(scope, withoutPassword, kind);
    } finally {
      withoutPassword.close();
    }
    if (!isCurrent()) return;
    saved.patch(id, { status: 'connected', ...health, error: null });
    if (kind === 'cloud') this.#inBackground(this.#renewInTime(id));
    onConnected(saved.info(id));
  }

  /** A server that goes away says nothing, and nobody may be asking it for anything. */
  #lookAgain(): void {
    for (const server of this.#options.saved.list()) {
      // In the cloud the question alone would keep it awake, which costs money.
      const isWanted = server.status === 'connected' && !isTarnCloud(server);
      if (isWanted && !this.#asked.has(server.id)) void this.#look(server.id);
    }
  }

  async #look(id: string): Promise<void> {
    const { saved, access } = this.#options;
    const lifetime = access.lifetime(id);
    this.#asked.add(id);
    try {
      const scope = await access.scope({ connectionId: id });
      await readHealth(scope, saved.get(id).metadata.kind, AbortSignal.timeout(LOOK_MS));
    } catch (error) {
      // It may have been removed, disconnected or connected anew meanwhile.
      const isSame = saved.has(id) && access.lifetime(id) === lifetime && !this.#attempts.has(id);
      if (this.#isClosed || !isSame || this.#isIdle(id)) return;
      this.#failed(id, error);
      if (connectionError(error) === 'remote-connection-failed') this.retryLater(id);
    } finally {
      this.#asked.delete(id);
    }
  }

  #failed(id: string, failure: unknown): void {
    const { saved, access } = this.#options;
    const { name, kind } = saved.get(id).metadata;
    const error = connectionError(failure);
    const cause = failure instanceof Error && failure.cause ? `: ${messageOf(failure.cause)}` : '';
    // One that stays away would fill the log.
    if (!this.#retries.has(id)) {
      log(`server "${name}": ${error} (${messageOf(failure)}${cause})`);
    }
    saved.patch(id, { status: 'error', error });
    if (kind === 'cloud') access.detach(id);
  }

  /** Gives false when the attempt was overtaken meanwhile. */
  async #freshGrant(id: string, isCurrent: () => boolean): Promise<boolean> {
    const { saved, credentials, access } = this.#options;
    const { cloud } = await credentials.read(id);
    if (!isCurrent()) return false;
    if (!cloud) throw new VerdalError('remote-cloud-scoped-grant-required');
    if (cloud.expiresAt - Date.now() > CLOUD_RENEWAL_LEAD_MS) return true;
    if (!this.#renewGrant) throw new VerdalError('remote-cloud-login-required');
    const { address } = saved.get(id).metadata;
    const { token, expiresAt } = await this.#renewGrant({ ...cloud, endpoint: address });
    if (!isCurrent()) return false;
    if (!token) throw new VerdalError('remote-cloud-scoped-grant-required');
    assertGrantWindow(expiresAt);
    const credential = await credentials.seal({ password: token, cloud: { ...cloud, expiresAt } });
    if (!isCurrent()) return false;
    access.detach(id);
    access.begin(id);
    saved.replace({ ...saved.get(id), credential });
    return true;
  }

  /** A grant lasts minutes. A renewal that fails waits for the user or the next start. */
  async #renewInTime(id: string): Promise<void> {
    const { saved, credentials } = this.#options;
    const { cloud } = await credentials.read(id);
    if (!cloud || this.#isClosed || !saved.has(id) || this.#isIdle(id)) return;
    this.#stopRenewal(id);
    const wait = Math.max(1000, cloud.expiresAt - Date.now() - CLOUD_RENEWAL_LEAD_MS);
    this.#renewals.set(id, setTimeout(() => this.#inBackground(this.connect(id)), wait).unref());
  }

  /** Nothing for a server that the user has switched off, or that is tried again anyway. */
  retryLater(id: string): void {
    const { timer, attempts } = this.#retries.get(id) ?? { timer: undefined, attempts: 0 };
    if (timer || !this.#isWanted(id)) return;
    const wait = backoffMs(attempts, RECONNECT_MS, RECONNECT_MAX_MS);
    const again = () => {
      this.#retries.set(id, { timer: undefined, attempts: attempts + 1 });
      if (this.#isWanted(id) && this.#isIdle(id)) this.#inBackground(this.autoConnect(id));
    };
    const next = setTimeout(again, wait).unref();
    this.#retries.set(id, { timer: next, attempts: attempts + 1 });
  }

  #stopRetry(id: string): void {
    clearTimeout(this.#retries.get(id)?.timer);
    this.#retries.delete(id);
  }

  #stopRenewal(id: string): void {
    clearTimeout(this.#renewals.get(id));
    this.#renewals.delete(id);
  }

  #isWanted(id: string): boolean {
    const { saved } = this.#options;
    return !this.#isClosed && saved.has(id) && !saved.isOff(id);
  }

  #isIdle(id: string): boolean {
    const { status } = this.#options.saved.get(id).metadata;
    return status !== 'connected' && status !== 'connecting';
  }

  /** How it went shows in the status; what remains is a server that was removed meanwhile. */
  #inBackground(attempt: Promise<unknown>): void {
    attempt.catch(error => log(`servers: ${messageOf(error)}`));
  }
}
