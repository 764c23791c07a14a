/**
 * Gives servers that are connected directly a router key of their own, and has their engines use it.
 * What one server is asked for happens in order; whatever the user ends stops at its next wait.
 */
import { join } from 'node:path';
import { isRouterKey, type RouterModel } from '../../../../domain/account/router-records.ts';
import { modelUsableByAgent } from '../../../../domain/models/model-choice.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteRouterState } from '../../../../domain/servers/remote-connections.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { tarnClientHeader } from '../../../../shared/tarn-client.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { accountBindingIdentity } from '../../account/account-identity.ts';
import type { AuthService } from '../../account/auth-service.ts';
import type { IssuedCredential } from '../../account/device-credential.ts';
import { isRefusedKey } from '../../account/key-revocation.ts';
import type { Vault } from '../../account/vault.ts';
import { log } from '../../log/log.ts';
import type { RouterClient } from '../../router/router-client.ts';
import { type RouterLink, SERVER_BUSY } from '../connections/collaborators.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import {
  assertProvisioned,
  clientHeaderIn,
  provisioningDocument,
  type RouterOffer,
} from './provisioning.ts';
import { ServerEngine } from './server-engine.ts';
import { REVOKE_AGAIN, ServerSignIn } from './server-sign-in.ts';

const CLIENT_ID = 'tarn-verdal-server';
const NAME_MAX = 512;

const INTERRUPTED = 'remote-router-operation-interrupted';
const DESKTOP_SIGNED_OUT = 'remote-router-desktop-login-required';
const OTHER_ACCOUNT = 'remote-router-account-mismatch';
const EXPIRED = 'remote-router-credential-expired';
const UNREADABLE = 'remote-router-config-unconfirmed';
const OVERRIDDEN = 'remote-router-config-overridden';

export interface RemoteTarnLinkOptions {
  /** Each server's key lies in a folder of its own in there. */
  readonly folder: string;
  readonly vault: Vault;
  readonly openExternal: (url: string) => Promise<void>;
  readonly clientFor: (routerUrl: string) => RouterClient;
  /** The sign-in of this computer: servers work for the same account. */
  readonly auth: AuthService;
  readonly connections: RemoteConnections;
  readonly version: string;
}

/** What is done for one server, in its turn. */
interface Operation {
  readonly id: string;
  readonly signIn: ServerSignIn;
  readonly engine: ServerEngine;
  readonly assertCurrent: () => void;
}

type Status = RemoteRouterState['status'];

export class RemoteTarnLink implements RouterLink {
  readonly #options: RemoteTarnLinkOptions;
  readonly #signIns = new Map<string, ServerSignIn>();
  /** What each linked server may use, once its engine was seen to offer just that. */
  readonly #offers = new Map<string, RouterOffer>();
  readonly #queue = new SerialQueue();
  readonly #interruptions = new OperationEpochs(INTERRUPTED);
  #isClosed = false;

  constructor(options: RemoteTarnLinkOptions) {
    this.#options = options;
  }

  async routerState(id: string): Promise<RemoteRouterState> {
    this.#assertDirect(id);
    await this.#signInOf(id).ready;
    return this.#recorded(id);
  }

  /** Asks the user in the browser when the server has no key yet. */
  async linkRouter(id: string): Promise<RemoteRouterState> {
    return this.#ordered(id, async operation => {
      const { signIn, assertCurrent } = operation;
      this.#assertUsable(id);
      if (signIn.key() === undefined) await signIn.ask(this.#options.auth.routerUrl());
      assertCurrent();
      return this.#provision(operation);
    });
  }

  /** Writes to the server what has changed since. */
  async refreshRouter(id: string): Promise<RemoteRouterState> {
    return this.#ordered(id, async operation => {
      this.#assertUsable(id);
      return this.#withoutKey(operation) ?? this.#provision(operation);
    });
  }

  async restoreRouter(id: string): Promise<RemoteRouterState> {
    this.#assertDirect(id);
    // Signing in checks again.
    if (this.#options.auth.current().kind !== 'signed-in') return this.#recorded(id);
    return this.#ordered(id, async operation => {
      this.#assertUsable(id);
      const unlinked = this.#withoutKey(operation);
      if (unlinked) return unlinked;
      // What waits for the server to rest is still to be written, whatever it holds now.
      if (this.#recorded(id).error === SERVER_BUSY) throw new VerdalError(SERVER_BUSY);
      this.#assertAccount(operation);
      const offer = await this.#offerFor(operation);
      return this.#verified(operation, offer);
    });
  }

  /** Takes over the key with which the server was enrolled for the account. */
  async adoptEnrolled(id: string, credential: IssuedCredential): Promise<RemoteRouterState> {
    this.#assertDirect(id);
    this.#assertSignedIn();
    if (!this.#isOwn(credential)) throw new VerdalError(OTHER_ACCOUNT);
    return this.#ordered(id, async operation => {
      const { signIn, assertCurrent } = operation;
      const assertSame = () => {
        assertCurrent();
        if (this.#isOwn(credential)) return;
        throw new VerdalError('remote-router-enrollment-account-changed');
      };
      assertSame();
      const held = signIn.key();
      if (held !== undefined && held !== credential.key) {
        this.#offers.delete(id);
        const isRevoked = await signIn.isRevoked();
        assertSame();
        if (!isRevoked) throw new VerdalError('remote-router-unlink-required');
        await signIn.expire();
        assertSame();
      }
      await signIn.auth.adoptCredential(credential);
      signIn.key();
      assertSame();
      return this.#provision(operation);
    });
  }

  async cancelLinkRouter(id: string): Promise<RemoteRouterState> {
    this.#assertDirect(id);
    this.#interrupt(id);
    return this.#publish(id, this.#offers.has(id) ? 'linked' : 'unlinked');
  }

  /** Takes the models from the server, for all who use it. */
  async unlinkRouter(id: string): Promise<RemoteRouterState> {
    this.#assertDirect(id);
    this.#interrupt(id);
    this.#offers.delete(id);
    return this.#ordered(id, async ({ signIn, engine, assertCurrent }) => {
      await signIn.revoke();
      assertCurrent();
      if (this.#options.connections.get(id).status === 'connected') await engine.removeKey();
      assertCurrent();
      return this.#publish(id, 'unlinked');
    });
  }

  async detachConnection(id: string): Promise<void> {
    this.#assertDirect(id);
    this.#interrupt(id);
    this.#offers.delete(id);
    const { status, error } = await this.#ordered(id, async ({ signIn, assertCurrent }) => {
      await signIn.detach();
      assertCurrent();
      return this.#publish(id, 'unlinked');
    });
    if (status !== 'unlinked') throw new VerdalError(error ?? 'remote-router-detach-failed');
  }

  async verifyRuntime(id: string, directory: string): Promise<void> {
    // Whatever is under way may change what is verified.
    await this.#queue.run(id, () => {});
    const assertCurrent = this.#interruptions.capture(id);
    assertCurrent();
    await this.#signInOf(id).ready;
    const offer = this.#offers.get(id);
    if (!offer) throw new VerdalError(UNREADABLE);
    try {
      const config = await this.#engineOf(id).configOf(directory);
      assertCurrent();
      if (this.#offers.get(id) !== offer) throw new VerdalError(UNREADABLE);
      assertProvisioned(config, offer);
    } catch (error) {
      assertCurrent();
      if (messageOf(error) === OVERRIDDEN) {
        this.#offers.delete(id);
        this.#publish(id, 'error', OVERRIDDEN);
      }
      throw error;
    }
  }

  models(id: string): readonly RouterModel[] {
    return this.#offers.get(id)?.models ?? NO_MODELS;
  }

  forgetConnection(id: string): void {
    const signIn = this.#signIns.get(id);
    if (signIn?.key() !== undefined) throw new VerdalError('remote-router-unlink-required');
    this.#interrupt(id);
    signIn?.close();
    this.#signIns.delete(id);
    this.#offers.delete(id);
  }

  /** The keys stay on the disk. Settles when those that nobody will use are revoked. */
  async close(): Promise<void> {
    this.#isClosed = true;
    this.#interruptions.close();
    this.#offers.clear();
    await Promise.all([...this.#signIns.values()].map(signIn => signIn.close()));
  }

  async #ordered(
    id: string,
    work: (operation: Operation) => Promise<RemoteRouterState>,
  ): Promise<RemoteRouterState> {
    this.#assertDirect(id);
    const assertCurrent = this.#interruptions.capture(id);
    return this.#queue.run(id, async () => {
      const signIn = this.#signInOf(id);
      try {
        assertCurrent();
        await signIn.ready;
        assertCurrent();
        return await work({ id, signIn, engine: this.#engineOf(id), assertCurrent });
      } catch (error) {
        if (this.#isClosed) return this.#recorded(id);
        assertCurrent();
        const [status, code] = await this.#consequence(signIn, error);
        assertCurrent();
        const cause = error instanceof Error && error.cause ? `: ${messageOf(error.cause)}` : '';
        log(`router link: ${code} (${messageOf(error)}${cause})`);
        this.#publish(id, status, code);
        throw new VerdalError(code, undefined, { cause: error });
      }
    });
  }

  /** What a failure makes of the link, and the code by which it is known. */
  async #consequence(signIn: ServerSignIn, error: unknown): Promise<readonly [Status, string]> {
    const message = messageOf(error);
    const code = /^remote-[a-z-]+$/.test(message)
      ? message
      : 'remote-router-provisioning-unconfirmed';
    if (isRefusedKey(error)) {
      await signIn.expire();
      return ['expired', code];
    }
    if (code !== OTHER_ACCOUNT) return ['error', code];
    try {
      await signIn.drop();
      return ['error', code];
    } catch {
      return ['error', REVOKE_AGAIN];
    }
  }

  async #provision(operation: Operation): Promise<RemoteRouterState> {
    const { id, signIn, engine } = operation;
    const step = <T>(call: Promise<T>) => this.#step(operation, call);
    const key = signIn.key();
    if (key === undefined) throw new VerdalError('remote-router-credential-required');
    this.#assertAccount(operation);
    const router = this.#options.clientFor(signIn.auth.routerUrl());
    if ((await step(router.key(key))).disabled) {
      await signIn.expire();
      return this.#publish(id, 'expired', EXPIRED);
    }
    const offer = await this.#offerFor(operation);
    const config = await step(engine.globalConfig());
    // A new header would be a change, and a change ends what the server is doing.
    const client = clientHeaderIn(config) ?? (await step(this.#clientHeader(id)));
    await engine.provision(config, provisioningDocument(offer, client), key, step);
    const state = await this.#verified(operation, offer);
    signIn.handedOver();
    return state;
  }

  async #verified(operation: Operation, offer: RouterOffer): Promise<RemoteRouterState> {
    const { id, signIn, engine } = operation;
    assertProvisioned(await this.#step(operation, engine.configOf('/')), offer);
    const used = await this.#step(operation, engine.keyInUse());
    // Another computer may have given the server its own key, which does as well.
    const isRefused =
      used !== signIn.key() &&
      (!isRouterKey(used) || (await this.#step(operation, signIn.isRevoked(used))));
    if (isRefused) throw new VerdalError(OVERRIDDEN);
    this.#offers.set(id, offer);
    return this.#publish(id, 'linked');
  }

  async #offerFor(operation: Operation): Promise<RouterOffer> {
    const { signIn } = operation;
    const routerUrl = signIn.auth.routerUrl();
    const client = this.#options.clientFor(routerUrl);
    const models = await this.#step(operation, client.models(signIn.key() ?? ''));
    const [first, ...others] = models.filter(modelUsableByAgent);
    if (!first) throw new VerdalError('remote-router-no-models');
    return { routerUrl, models: [first, ...others] };
  }

  /** Waits for the call. The account may have changed meanwhile, or the user have ended the link. */
  async #step<T>(operation: Operation, call: Promise<T>): Promise<T> {
    const result = await call;
    operation.assertCurrent();
    this.#assertAccount(operation);
    return result;
  }

  /** Publishes that there is nothing to work with; undefined when there is a key. */
  #withoutKey({ id, signIn }: Operation): RemoteRouterState | undefined {
    if (signIn.key() !== undefined) return undefined;
    return this.#publish(id, signIn.auth.current().kind === 'expired' ? 'expired' : 'unlinked');
  }

  async #clientHeader(id: string): Promise<string> {
    const { connections, version } = this.#options;
    const product = connections.get(id).managed ?? 'tarn-server';
    const { runtime } = await connections.capabilities(id, '/').catch(() => NO_CAPABILITIES);
    return tarnClientHeader(product, version, runtime?.platform ?? 'linux', runtime?.arch ?? 'x64');
  }

  #signInOf(id: string): ServerSignIn {
    const held = this.#signIns.get(id);
    if (held) return held;
    const { folder, vault, openExternal, clientFor, auth, connections } = this.#options;
    const options = {
      folder: join(folder, id),
      vault,
      routerUrl: auth.routerUrl(),
      openExternal,
      clientFor,
      language: () => auth.callbackLanguage(),
      pagesOf: (address: string) => auth.pagesOf(address),
      deviceName: `Server ${connections.get(id).name}`,
      clientId: CLIENT_ID,
      sharesKeys: true,
      log,
    };
    const signIn = new ServerSignIn(options, ({ kind }) => {
      if (this.#isClosed || this.#signIns.get(id) !== signIn) return;
      if (kind === 'waiting-browser') this.#publish(id, 'authorizing');
      if (kind === 'expired') this.#publish(id, 'expired', EXPIRED);
    });
    this.#signIns.set(id, signIn);
    return signIn;
  }

  #engineOf(id: string): ServerEngine {
    return new ServerEngine(this.#options.connections, id);
  }

  #interrupt(id: string): void {
    this.#interruptions.advance(id);
    this.#signIns.get(id)?.cancel();
  }

  #assertDirect(id: string): void {
    if (!/^[0-9a-f]{24}$/.test(id)) throw new VerdalError('invalid-remote-connection');
    const { connections } = this.#options;
    if (connections.list().find(server => server.id === id)?.kind === 'opencode') return;
    throw new VerdalError('remote-router-direct-server-required');
  }

  #assertUsable(id: string): void {
    if (this.#options.connections.get(id).status !== 'connected') {
      throw new VerdalError('remote-server-disconnected');
    }
    this.#assertSignedIn();
  }

  #assertSignedIn(): void {
    if (this.#options.auth.current().kind !== 'signed-in')
      throw new VerdalError(DESKTOP_SIGNED_OUT);
  }

  /** Somebody who signs out keeps the keys of their servers; somebody else doesn't get them. */
  #assertAccount({ signIn }: Operation): void {
    this.#assertSignedIn();
    const server = signIn.auth.current();
    if (server.kind !== 'signed-in' || !this.#isOwn(server)) throw new VerdalError(OTHER_ACCOUNT);
  }

  #isOwn({ routerUrl, user }: Pick<IssuedCredential, 'routerUrl' | 'user'>): boolean {
    const desktop = this.#options.auth.current();
    return (
      desktop.kind === 'signed-in' &&
      user.email.trim() !== '' &&
      accountBindingIdentity(routerUrl, user.email) ===
        accountBindingIdentity(desktop.routerUrl, desktop.user.email)
    );
  }

  #recorded(id: string): RemoteRouterState {
    const { connections, auth } = this.#options;
    const { router } = connections.get(id);
    return router ?? { status: 'unlinked', routerUrl: auth.routerUrl(), user: null, error: null };
  }

  #publish(id: string, status: Status, error: string | null = null): RemoteRouterState {
    const { connections, auth } = this.#options;
    const held = this.#signIns.get(id)?.auth;
    const state = held?.current();
    const user = state?.kind === 'signed-in' ? state.user : null;
    const router = {
      status,
      routerUrl: held?.routerUrl() ?? auth.routerUrl(),
      user: user && {
        name: user.name.slice(0, NAME_MAX),
        email: user.email.slice(0, NAME_MAX),
      },
      error,
    };
    connections.updateRouterState(id, router);
    return router;
  }
}

const NO_MODELS: readonly RouterModel[] = [];
const NO_CAPABILITIES = { runtime: undefined };
