/** Signs the user in to the account through the browser, and keeps this computer's router key. */
import { setTimeout as pause } from 'node:timers/promises';
import type { AuthState, SignInFailure } from '../../../domain/account/auth-state.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import type { Listener } from '../../../shared/emitter.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { ServiceEmitter } from '../log/service-emitter.ts';
import type { RouterClient } from '../router/router-client.ts';
import type { BrowserSignIn } from './browser-sign-in.ts';
import type { CallbackLanguage } from './callback-page.ts';
import {
  assertEnrollment,
  type DeviceCredential,
  type IssuedCredential,
  invalidEnrollment,
  keyLabel,
} from './device-credential.ts';
import { KeyFile } from './key-file.ts';
import { isRefusedKey, KeyRevocation } from './key-revocation.ts';
import { type Vault, VaultUnavailableError } from './vault.ts';

const CLOSE_PATIENCE_MS = 3000;
/** What the browser comes back with when the user has said no. */
const REFUSED = 'access_denied';

export interface AuthServiceOptions {
  /** Where the key's file lies. */
  readonly folder: string;
  readonly vault: Vault;
  /** Of the first state. */
  readonly routerUrl: string;
  readonly openExternal: (url: string) => Promise<void>;
  /** Where the pages of a router are, if not at its own address. */
  readonly pagesOf?: (routerUrl: string) => string;
  readonly clientFor: (routerUrl: string) => RouterClient;
  readonly language?: () => CallbackLanguage;
  readonly deviceName: string;
  readonly clientId?: string;
  readonly log: (line: string) => void;
  readonly profile?: ProfileOfAccount;
  /** Others work with the stored keys too: one that was passed over is left good. */
  readonly sharesKeys?: boolean;
}

export interface ProfileOfAccount {
  /** Whether the opened profile belongs to the account. */
  readonly accepts: (credential: DeviceCredential) => boolean;
  /** Opens the account's own profile, where the stored key will be found. */
  readonly elsewhere: (credential: DeviceCredential) => void;
}

/**
 * Anything newer takes over at any wait: an operation looks again before each change it makes, and a
 * key that was issued meanwhile is revoked.
 */
export class AuthService {
  readonly #options: AuthServiceOptions;
  readonly #keyFile: KeyFile;
  readonly #changes = new ServiceEmitter<AuthState>();
  readonly #revocation: KeyRevocation;
  #state: AuthState;
  #credential: DeviceCredential | undefined;
  #pending: BrowserSignIn | undefined;
  /** The revision of the sign-in that the browser has yet to come back from. */
  #asking: number | undefined;
  /** The stored key, while the keyring hasn't given it yet. */
  #loading: Promise<DeviceCredential | undefined> | undefined;
  /** The key that a fresh one is about to replace: its refusal is no news. */
  #replacing: string | undefined;
  /** What gets or revokes a key right now. */
  readonly #unfinished = new Set<Promise<void>>();
  /** Moves whenever something newer takes over. */
  #revision = 0;

  constructor(options: AuthServiceOptions) {
    this.#options = options;
    this.#keyFile = new KeyFile(options);
    this.#revocation = new KeyRevocation(options);
    this.#state = { kind: 'signed-out', routerUrl: options.routerUrl };
  }

  current(): AuthState {
    return this.#state;
  }

  callbackLanguage(): CallbackLanguage {
    return this.#options.language?.() ?? 'ru';
  }

  /** Where the pages of the router are opened. */
  pagesOf(routerUrl: string): string {
    return this.#options.pagesOf?.(routerUrl) ?? routerUrl;
  }

  /** Never leaves the main process. */
  key(): string | undefined {
    return this.#credential?.key;
  }

  /** The only router that the held key may be sent to. */
  routerUrl(): string {
    return this.#credential?.routerUrl ?? this.#state.routerUrl;
  }

  /** Gives the function that ends the subscription. */
  subscribe(listener: Listener<AuthState>): () => void {
    return this.#changes.subscribe(listener);
  }

  /**
   * Takes up the stored sign-in as soon as the keyring gives it. Whether the router still accepts it
   * shows later: nobody waits for that.
   */
  async restore(): Promise<AuthState> {
    const revision = this.#revision;
    this.#loading = this.#keyFile.load();
    const stored = await this.#loading;
    this.#loading = undefined;
    if (!stored || !this.#isCurrent(revision)) return this.#state;
    this.cancelSignIn();
    this.#enter(stored);
    if (this.#credential === stored) this.#verify(stored);
    return this.#state;
  }

  /** Completes when signed in, cancelled or failed. */
  async signIn(routerUrl: string): Promise<AuthState> {
    if (this.#credential) throw new Error('already signed in');
    const revision = this.#takeOver();
    this.#asking = revision;
    // The browser need not wait for what earlier attempts left.
    this.#followed(this.#revocation.revokeAbandoned());
    const browser = await this.#prepareBrowser(routerUrl);
    try {
      this.#assertCurrent(revision);
      const code = await this.#codeFrom(browser, routerUrl);
      this.#assertCurrent(revision);
      this.#asking = undefined;
      await this.#followed(this.#exchange(routerUrl, code, browser.verifier, revision));
      return this.#state;
    } catch (error) {
      const failure = this.#isCurrent(revision) ? failureOf(error) : undefined;
      const signedOut: AuthState = { kind: 'signed-out', routerUrl, ...(failure && { failure }) };
      if (this.#isCurrent(revision)) {
        this.#options.log(`sign-in exchange failed: ${messageOf(error)}`);
        this.#publish(signedOut);
      }
      return signedOut;
    } finally {
      browser.cancel();
    }
  }

  /** With `preserveIssued` a sign-in that has come back from the browser goes on. */
  cancelSignIn({ preserveIssued = false }: { readonly preserveIssued?: boolean } = {}): void {
    if (preserveIssued && this.#asking !== this.#revision) return;
    this.#revision += 1;
    this.#pending?.cancel();
    this.#pending = undefined;
    const { kind, routerUrl } = this.#state;
    if (kind === 'waiting-browser') this.#publish({ kind: 'signed-out', routerUrl });
  }

  async reopenBrowser(): Promise<void> {
    if (this.#pending) await this.#open(this.#pending);
  }

  /** Takes over a key that was issued elsewhere for the same account. */
  async adoptCredential(input: IssuedCredential, replacingRevoked = false): Promise<void> {
    assertEnrollment(input);
    const held = this.#credential;
    const isHeld = held?.key === input.key && held.routerUrl === input.routerUrl;
    if (held && !isHeld && !replacingRevoked) {
      throw new VerdalError('remote-router-unlink-required');
    }
    const revision = this.#takeOver();
    const replacing = replacingRevoked ? held?.key : undefined;
    this.#replacing = replacing;
    try {
      const issued = await this.#options.clientFor(input.routerUrl).key(input.key);
      this.#assertCurrent(revision);
      if (issued.id !== input.keyId || issued.disabled || issued.isManagementKey) {
        throw invalidEnrollment();
      }
      const credential = { ...input, keyLabel: keyLabel(input.key, issued.name) };
      if (this.#options.profile?.accepts(credential) === false) {
        throw new VerdalError('remote-router-account-mismatch');
      }
      await this.#store(credential, revision, () => this.#hold(credential));
    } finally {
      if (this.#replacing === replacing) this.#replacing = undefined;
    }
  }

  /** Forgets the key here and has it revoked. */
  async signOut(): Promise<AuthState> {
    const held = this.#credential;
    // A locked keyring may give the stored key much later; by then nobody is to use it.
    this.#loading?.then(stored => stored && this.#revokeUnused(stored));
    const revoke = async () => {
      await this.#revocation.revokeAbandoned();
      if (held) await this.#revocation.revokeUsed(held);
    };
    const signedOut: AuthState = { kind: 'signed-out', routerUrl: this.routerUrl() };
    await this.#followed(this.#leave(signedOut, revoke));
    return this.#state;
  }

  /** Forgets the key here only: whoever enrolled it decides how long it lives. */
  async detachCredential(): Promise<void> {
    await this.#leave({ kind: 'signed-out', routerUrl: this.routerUrl() });
  }

  /** The router refused the held key. */
  async expire(reason: string): Promise<void> {
    if (!this.#credential || this.#credential.key === this.#replacing) return;
    await this.#leave({ kind: 'expired', routerUrl: this.routerUrl(), reason });
  }

  /** Ends a sign-in. Keys that nobody will use are still revoked, when the router answers soon. */
  async close(): Promise<void> {
    this.cancelSignIn();
    this.#followed(this.#revocation.revokeAbandoned());
    const limit = pause(CLOSE_PATIENCE_MS, undefined, { ref: false });
    await Promise.race([Promise.allSettled(this.#unfinished), limit]);
  }

  async #followed(work: Promise<void>): Promise<void> {
    this.#unfinished.add(work);
    try {
      await work;
    } finally {
      this.#unfinished.delete(work);
    }
  }

  /** Ends in the given state, unless another has been reached meanwhile. */
  async #leave(next: AuthState, revoke?: () => Promise<void>): Promise<void> {
    this.cancelSignIn();
    const left = this.#state;
    this.#credential = undefined;
    await this.#keyFile.remove();
    await revoke?.();
    // A cancelled sign-in moves the revision too, and must not leave us signed in without a key.
    if (this.#state === left) this.#publish(next);
  }

  async #prepareBrowser(routerUrl: string): Promise<BrowserSignIn> {
    const { clientId = 'tarn-verdal-desktop', deviceName, openExternal } = this.#options;
    const language = () => this.callbackLanguage();
    const { BrowserSignIn } = await import('./browser-sign-in.ts');
    return BrowserSignIn.prepare({
      pages: this.pagesOf(routerUrl),
      clientId,
      deviceName,
      language,
      openExternal,
    });
  }

  async #codeFrom(browser: BrowserSignIn, routerUrl: string): Promise<string> {
    this.#pending = browser;
    this.#publish({ kind: 'waiting-browser', routerUrl, url: browser.url });
    try {
      this.#open(browser).catch(error => this.#options.log(`sign-in: ${messageOf(error)}`));
      return await browser.code;
    } finally {
      if (this.#pending === browser) this.#pending = undefined;
    }
  }

  /** The windows tell the user when that has to be done by hand. */
  async #open(browser: BrowserSignIn): Promise<void> {
    const tell = (unopened: boolean) => {
      const state = this.#state;
      if (this.#pending !== browser || state.kind !== 'waiting-browser') return;
      if (unopened === (state.unopened ?? false)) return;
      const { kind, routerUrl, url } = state;
      this.#publish({ kind, routerUrl, url, ...(unopened && { unopened }) });
    };
    try {
      await browser.open();
      tell(false);
    } catch (error) {
      tell(true);
      throw error;
    }
  }

  async #exchange(
    routerUrl: string,
    code: string,
    verifier: string,
    revision: number,
  ): Promise<void> {
    const { deviceName, clientFor } = this.#options;
    const { key, keyId, user } = await clientFor(routerUrl).deviceExchange(code, verifier);
    const label = keyLabel(key, `${APPLICATION_NAME} — ${deviceName}`);
    const credential = { routerUrl, key, keyId, keyLabel: label, user };
    // A locked keyring can hold the sign-in up for minutes; whoever ends it need not wait for that.
    this.#revocation.expectUse(credential);
    try {
      await this.#store(credential, revision, () => {
        this.#revocation.keep(credential);
        this.#enter(credential);
      });
    } catch (error) {
      await this.#revocation.revokeUnused(credential);
      throw error;
    }
  }

  /** `use` runs at the moment from which the key is stored. */
  async #store(credential: DeviceCredential, revision: number, use: () => void): Promise<void> {
    // A key that the keyring gave too late to be taken up would stay good when its file goes.
    const isOwn = !this.#credential && !this.#options.sharesKeys;
    const passedOver = isOwn ? await this.#keyFile.load() : undefined;
    await this.#keyFile.save(credential, () => this.#assertCurrent(revision), use);
    if (passedOver && passedOver.key !== credential.key) this.#revokeUnused(passedOver);
  }

  async #revokeUnused(credential: DeviceCredential): Promise<void> {
    await this.#followed(this.#revocation.revokeUnused(credential));
  }

  /** Signs in, where the opened profile is the account's own. */
  #enter(credential: DeviceCredential): void {
    const { profile } = this.#options;
    if (!profile || profile.accepts(credential)) {
      this.#hold(credential);
      return;
    }
    this.#publish({ kind: 'signed-out', routerUrl: credential.routerUrl });
    profile.elsewhere(credential);
  }

  #hold(credential: DeviceCredential): void {
    this.#credential = credential;
    const { routerUrl, user, keyLabel } = credential;
    this.#publish({ kind: 'signed-in', routerUrl, user, keyLabel });
  }

  /** Only a refusal ends the sign-in; whoever is offline stays signed in. */
  async #verify(credential: DeviceCredential): Promise<void> {
    try {
      const { disabled } = await this.#options.clientFor(credential.routerUrl).key(credential.key);
      if (!disabled) return;
    } catch (error) {
      if (!isRefusedKey(error)) {
        this.#options.log(`sign-in not verified: ${messageOf(error)}`);
        return;
      }
    }
    if (this.#credential === credential) await this.expire('revoked');
  }

  #takeOver(): number {
    this.cancelSignIn();
    return this.#revision;
  }

  #isCurrent(revision: number): boolean {
    return this.#revision === revision;
  }

  #assertCurrent(revision: number): void {
    if (!this.#isCurrent(revision)) throw new VerdalError('operation-cancelled');
  }

  #publish(state: AuthState): void {
    this.#state = state;
    this.#changes.emit(state);
  }
}

function failureOf(error: unknown): SignInFailure | undefined {
  if (error instanceof VaultUnavailableError) return 'keyring';
  return messageOf(error) === REFUSED ? undefined : 'other';
}
